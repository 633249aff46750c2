// The mode word of the calling thread, its defaults from the environment, and the exported control
// entries, each of which has two names.
#include <string_view>
#include <utility>

#include "ozr_vector_tables.h"
#include "platform/platform.h"
#include "vector_math/control/thread_state.h"

namespace ozr {
namespace {

constexpr uint32_t default_mode = EFN_HA | EFN_ERRMODE_DEFAULT;
constexpr uint32_t accuracy_field = 0xF;

constexpr const char* mode_variable = "EFN_MODE";

struct Keyword {
  std::string_view name;
  uint32_t value;
};

// Searched in this order, and the first that the text begins with decides.
constexpr Keyword mode_keywords[] = {
    {"LA", EFN_LA},
    {"HA", EFN_HA},
    {"EP", EFN_EP},
    {"DEFAULT_PRECISION", 0},
    {"FLOAT_CONSISTENT", 0x10},
    {"DOUBLE_CONSISTEN", 0x20},  // it has no T at its end
    {"RESTORE", 0x30},
    {"ERRMODE_IGNORE", EFN_ERRMODE_IGNORE},
    {"ERRMODE_ERRNO", EFN_ERRMODE_ERRNO},
    {"ERRMODE_STDERR", EFN_ERRMODE_STDERR},
    {"ERRMODE_EXCEPT", EFN_ERRMODE_EXCEPT},
    {"ERRMODE_CALLBACK", EFN_ERRMODE_CALLBACK},
    {"ERRMODE_DEFAULT", EFN_ERRMODE_DEFAULT},
};

// A match only means that the text begins with the name; what follows is checked by
// mode_from_environment. A null answer makes that function reject the whole variable.
const Keyword* keyword_of(std::string_view text) {
  for (const Keyword& keyword : mode_keywords)
    if (text.starts_with(keyword.name)) return &keyword;
  return nullptr;
}

// A slot is the accuracy number less one. A word whose accuracy field is 0, as after
// EFN_DEFAULT_PRECISION alone, gets the slot of EFN_HA.
int32_t slot_of(uint32_t mode) {
  const uint32_t accuracy = mode & accuracy_field;
  // A word without a usable accuracy must not lead past the three slots.
  return accuracy >= EFN_LA && accuracy <= EFN_EP ? static_cast<int32_t>(accuracy) - 1 : EFN_HA - 1;
}

}  // namespace

// A variable that can be read replaces default_mode whole: nothing of the default is merged into
// it.
uint32_t first_mode() {
  const int64_t defaults = mode_from_environment();
  return defaults == -1 ? default_mode : static_cast<uint32_t>(defaults);
}

// Joins the values of a comma-separated list by OR, as in "EFN_LA,EFN_ERRMODE_ERRNO". One unknown
// word, a blank or an empty value spoils the whole list. The result is wider than the mode word,
// so that -1 cannot be mistaken for one.
int64_t mode_from_environment() {
  char value[256];
  if (!platform::services.environment_variable(mode_variable, value, sizeof value)) return -1;
  std::string_view rest = value;
  constexpr std::string_view prefix = "EFN_";
  for (int64_t mode = 0;;) {
    if (!rest.starts_with(prefix)) return -1;
    rest.remove_prefix(prefix.size());
    const Keyword* keyword = keyword_of(rest);
    if (keyword == nullptr) return -1;
    rest.remove_prefix(keyword->name.size());
    mode |= keyword->value;
    if (rest.empty()) return mode;
    if (rest.front() != ',') return -1;
    // The next round demands the prefix again, so a comma at the end gives -1.
    rest.remove_prefix(1);
  }
}

}  // namespace ozr

using ozr::efn_GetThreadState;

uint32_t _efnGetMode() { return ozr::initialised_mode(efn_GetThreadState()); }

uint32_t _efnSetMode(uint32_t mode) {
  uint32_t& word = ozr::initialised_mode(efn_GetThreadState());
  // A field that is zero in the argument keeps its old value. Otherwise the mask covers the whole
  // field, so that old bits go: accuracy 1 set over 2 gives 1, not 3.
  const auto given = [=](uint32_t field) { return (mode & field) != 0 ? field : 0; };
  const uint32_t changed =
      given(ozr::accuracy_field) | given(ozr::error_field) | given(EFN_FLUSH_MASK);
  return std::exchange(word, (word & ~changed) | (mode & changed));
}

int32_t _efnGetErrStatus() { return efn_GetThreadState().status; }
int32_t _efnSetErrStatus(int32_t status) {
  return std::exchange(efn_GetThreadState().status, status);
}
int32_t _efnClearErrStatus() { return _efnSetErrStatus(EFN_STATUS_OK); }

efnErrorCallBack* _efnGetErrorCallBack() { return efn_GetThreadState().callback; }

// Bit and pointer change together, since has_callback in report.cpp wants both. The former
// callback is returned, so that a caller can put it back.
efnErrorCallBack* _efnSetErrorCallBack(efnErrorCallBack* callback) {
  ozr::efnThreadState& state = efn_GetThreadState();
  uint32_t& word = ozr::initialised_mode(state);
  if (callback != nullptr) {
    word |= EFN_ERRMODE_CALLBACK;
  } else {
    word &= ~uint32_t{EFN_ERRMODE_CALLBACK};
  }
  return std::exchange(state.callback, callback);
}

efnErrorCallBack* _efnClearErrorCallBack() { return _efnSetErrorCallBack(nullptr); }

// report_error adds the distance from this base to the reported index: with doubles that begin 800
// bytes behind it, element 3 is reported as 103. Null ends this. Unlike the other setters it
// returns the new value.
const void* _efnSetInterfInputVectorPointer(const void* base) {
  return efn_GetThreadState().input_base = base;
}

int32_t ozr_efn_kernel_GetTTableIndex() { return ozr::slot_of(_efnGetMode()); }
int32_t ozr_efn_kernel_GetTTableIndexM(int64_t, uint32_t mode) { return ozr::slot_of(mode); }

// The second names.
#define OZR_SECOND_NAME(NAME) \
  extern "C" [[gnu::alias("_efn" #NAME)]] decltype(_efn##NAME) ozr_efn_kernel_##NAME;
// An alias needs its target defined in the same translation unit, so these lines must stay with
// the functions.
OZR_SECOND_NAME(GetMode)
OZR_SECOND_NAME(SetMode)
OZR_SECOND_NAME(GetErrStatus)
OZR_SECOND_NAME(SetErrStatus)
OZR_SECOND_NAME(ClearErrStatus)
OZR_SECOND_NAME(GetErrorCallBack)
OZR_SECOND_NAME(SetErrorCallBack)
OZR_SECOND_NAME(ClearErrorCallBack)
OZR_SECOND_NAME(SetInterfInputVectorPointer)
