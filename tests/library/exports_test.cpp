// The built library exports the names that are promised, and no others.
#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <iterator>
#include <set>
#include <string>

#include "ozr_vector_math.h"

namespace {

std::set<std::string> exported_names() {
  std::set<std::string> names;
  FILE* list = popen("nm -D --defined-only --format=posix " OZR_LIBRARY, "r");
  char name[256];
  while (std::fscanf(list, "%255s%*[^\n]", name) == 1) names.insert(name);
  EXPECT_EQ(pclose(list), 0);
  return names;
}

/// The names of vector math follow from its header, those of the other groups stand in files.
std::set<std::string> promised_names() {
  std::set<std::string> names = {"dll_cpu_version", "ozr_efn_kernel_GetTTableIndex",
                                 "ozr_efn_kernel_GetTTableIndexM"};
  for (const char* control :
       {"GetMode", "SetMode", "GetErrStatus", "SetErrStatus", "ClearErrStatus", "GetErrorCallBack",
        "SetErrorCallBack", "ClearErrorCallBack", "SetInterfInputVectorPointer"}) {
    names.insert(std::string("_efn") + control);
    names.insert(std::string("ozr_efn_kernel_") + control);
  }
#define TEXT(...) #__VA_ARGS__
#define NAMES(...) NAMES_OF(__VA_ARGS__)
#define NAMES_OF(P, F, ENTRY_ARGS, KERNEL_ARGS)                                           \
  names.insert({TEXT(_efn##P##F), TEXT(_efn##P##F##_HA), "ozr_efn_kernel_" #P #F "_ttab", \
                "ozr_efn_kernel_" #P #F "_ctab",                                          \
                std::string("_efn" #P #F) + (*#P == 's' || *#P == 'c' ? "_21" : "_50"),   \
                std::string("_efn" #P #F) + (*#P == 's' || *#P == 'c' ? "_11" : "_26")});
  OZR_VECTOR_FUNCTIONS(NAMES)
  for (const char* group : {"random", "statistics", "data_fitting"}) {
    std::ifstream file(std::string(OZR_LISTS "/exported_") + group + ".txt");
    names.insert(std::istream_iterator<std::string>(file), {});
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

TEST(Library, ExportsWhatIsPromised) {
  const auto exported = exported_names(), promised = promised_names();
  EXPECT_EQ(surplus(exported, promised), "") << "exported, but not promised";
  EXPECT_EQ(surplus(promised, exported), "") << "promised, but not exported";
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
