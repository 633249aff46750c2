// The built library exports the names that its headers declare, and no others.
#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <regex>
#include <set>
#include <string>

namespace {

std::set<std::string> exported_names() {
  std::set<std::string> names;
  FILE* list = popen("nm -D --defined-only --format=posix " OZR_LIBRARY, "r");
  char name[256];
  while (std::fscanf(list, "%255s%*[^\n]", name) == 1) names.insert(name);
  EXPECT_EQ(pclose(list), 0);
  return names;
}

/// The names that the public headers declare, read as text: a search for a name must find it.
std::set<std::string> declared_names() {
  std::set<std::string> names;
  for (const auto& header : std::filesystem::directory_iterator(OZR_HEADERS)) {
    std::ifstream file(header.path());
    const std::string text(std::istreambuf_iterator<char>(file), {});
    const std::regex name("\\b(_|ozr_|dll_)\\w+");
    size_t begin = 0;
    while ((begin = text.find("\nOZR_EXPORT ", begin)) != text.npos) {
      const std::string declaration = text.substr(begin, text.find(';', begin) - begin);
      begin += declaration.size();
      for (std::sregex_iterator i(declaration.begin(), declaration.end(), name), end; i != end; ++i)
        names.insert(i->str());
    }
  }
  return names;
}

/// How many names a has beyond b, and the first of them.
std::string surplus(const std::set<std::string>& a, const std::set<std::string>& b) {
  std::string names;
  int count = 0;
  for (const std::string& name : a)
    if (b.count(name) == 0 && ++count <= 10) names += " " + name;
  return count == 0 ? "" : std::to_string(count) + ":" + names;
}

TEST(Library, ExportsWhatTheHeadersDeclare) {
  const auto exported = exported_names(), declared = declared_names();
  EXPECT_EQ(surplus(exported, declared), "") << "exported, but in no header";
  EXPECT_EQ(surplus(declared, exported), "") << "declared, but not exported";
}

/// One instruction later than SSSE3 would end the process on the processors it is built for.
TEST(Library, UsesNoLaterInstructions) {
  FILE* code = popen("objdump -d --no-show-raw-insn " OZR_LIBRARY, "r");
  char line[1024];
  std::string later;
  while (std::fgets(line, sizeof line, code) != nullptr) {
    char mnemonic[64];
    if (std::sscanf(line, " %*[0-9a-f]: %63s", mnemonic) != 1) continue;
    const std::string name = mnemonic;
    // tzcnt is not among them: older processors run its code as bsf, and the compiler writes it
    // only where both give the same.
    static const std::set<std::string> sse4 = {
        "blendpd",   "blendps",   "blendvpd",   "blendvps", "crc32",     "dppd",      "dpps",
        "extractps", "insertps",  "movntdqa",   "mpsadbw",  "packusdw",  "pblendvb",  "pblendw",
        "pcmpeqq",   "pcmpestri", "pcmpestrm",  "pcmpgtq",  "pcmpistri", "pcmpistrm", "pextrb",
        "pextrd",    "pextrq",    "phminposuw", "pinsrb",   "pinsrd",    "pinsrq",    "pmaxsb",
        "pmaxsd",    "pmaxud",    "pmaxuw",     "pminsb",   "pminsd",    "pminud",    "pminuw",
        "pmuldq",    "pmulld",    "popcnt",     "ptest",    "roundpd",   "roundps",   "roundsd",
        "roundss",   "lzcnt",     "andn",       "bextr",    "blsi",      "blsr",      "blsmsk",
        "bzhi",      "mulx",      "pdep",       "pext",     "rorx",      "sarx",      "shlx",
        "shrx",      "movbe",     "adcx",       "adox",     "pclmulqdq"};
    const bool vex = name[0] == 'v' && name != "verr" && name != "verw";
    if (vex || sse4.count(name) != 0 || name.starts_with("pmovsx") || name.starts_with("pmovzx"))
      later += line;
  }
  EXPECT_EQ(pclose(code), 0);
  EXPECT_EQ(later, "");
}

}  // namespace
