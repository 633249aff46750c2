/* The kernel tables of the vector functions, for programs that choose among the levels of accuracy
 * themselves or put functions of their own in the place of the library's. Usable from C and C++.
 *
 * The table ozr_efn_kernel_dExp_ttab holds the functions behind _efndExp_50, _efndExp_HA and
 * _efndExp_26, in this order; these names look it up at every call. Directly behind it stands
 * ozr_efn_kernel_dExp_ctab, their relative costs for each element, and a 0. */
#ifndef OZR_VECTOR_TABLES_H
#define OZR_VECTOR_TABLES_H

#include "ozr_vector_math.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The place in a kernel table that the accuracy of the thread's mode asks for, and that of a given
 * mode. Without EFN_LA, EFN_HA or EFN_EP it is that of high accuracy. */
OZR_EXPORT int32_t ozr_efn_kernel_GetTTableIndex(void);
/* The mode comes second; the first argument only fills its place, so a caller still has to pass
   some integer there. The answer depends on the mode given, not on the one the thread has set. It
   is a subscript for the arrays of three below: in the order _50, _HA, _26, a mode that names no
   accuracy gives 1, the place of _efndExp_HA. */
OZR_EXPORT int32_t ozr_efn_kernel_GetTTableIndexM(int64_t unused, uint32_t mode);

/* Second names of _efnGetMode and its like. */
OZR_EXPORT uint32_t ozr_efn_kernel_GetMode(void);
/* Changes what ozr_efn_kernel_GetTTableIndex answers afterwards on this thread. A place fetched
   earlier does not follow, so a program that keeps the index has to ask again after each change of
   mode. To learn the place for another mode without setting it, pass that mode to
   ozr_efn_kernel_GetTTableIndexM, which takes the same type. */
OZR_EXPORT uint32_t ozr_efn_kernel_SetMode(uint32_t mode);
OZR_EXPORT int32_t ozr_efn_kernel_GetErrStatus(void);
OZR_EXPORT int32_t ozr_efn_kernel_SetErrStatus(int32_t status);
/* The word void matters to programs in C: before C23, empty brackets would declare a function
   whose arguments go unchecked, and a call that passes a status by mistake would compile. */
OZR_EXPORT int32_t ozr_efn_kernel_ClearErrStatus(void);
OZR_EXPORT efnErrorCallBack* ozr_efn_kernel_GetErrorCallBack(void);
OZR_EXPORT efnErrorCallBack* ozr_efn_kernel_SetErrorCallBack(efnErrorCallBack* callback);
OZR_EXPORT efnErrorCallBack* ozr_efn_kernel_ClearErrorCallBack(void);
/* Pointers to any data convert to the argument unasked. The answer has no element type either, so
   a program in C++ must cast it before reading through it, and const keeps it from being written
   through without a further cast. */
OZR_EXPORT const void* ozr_efn_kernel_SetInterfInputVectorPointer(const void* base);

/* ---- Functions of floats ---- */

OZR_EXPORT extern efnFloats* ozr_efn_kernel_sExp_ttab[3];
/* Place i here belongs to place i of the table of kernels above, so one index serves both. There
   are four numbers for three kernels because a 0 closes the row. A search for the cheapest kernel
   has to stop before it: with costs of, say, 3, 5 and 2 the answer is place 2, but a loop over all
   four numbers would choose place 3, for which there is no kernel. */
OZR_EXPORT extern float ozr_efn_kernel_sExp_ctab[4];
/* The pointers are not const, so a program can store its own function at one place and leave the
   other two as they are. The function must have exactly the type the table names. A call through a
   pointer to another function type is undefined in C and C++, even where a cast has silenced the
   compiler. */
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sExpm1_ttab[3];
/* The costs can be written as well. Nothing in the declarations ties them to the kernels, so
   whoever replaces a kernel has to set the number at the same place too, or a choice by cost goes
   on judging the old function. */
OZR_EXPORT extern float ozr_efn_kernel_sExpm1_ctab[4];
/* A table is one object for the whole program, not one for each thread, and its pointers are plain
   ones. Storing a kernel while another thread reads the same place is a data race, so replacements
   belong before the other threads start, or under synchronization of the program's own. */
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sLn_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sLn_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sLog10_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sLog10_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sLog1p_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sLog1p_ctab[4];
/* Kernels of two arguments have a type of their own. The tables of sHypot, sAtan2, sAdd, sSub,
   sMul and sDiv share it, so code written for one of them can walk through the others. */
OZR_EXPORT extern efnTwoFloats* ozr_efn_kernel_sPow_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sPow_ctab[4];
/* Not interchangeable with sPow, though the names differ by one letter: here the second argument
   is a single number for the whole vector, and the type of the kernels differs accordingly. */
OZR_EXPORT extern efnFloatsAndNumber* ozr_efn_kernel_sPowx_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sPowx_ctab[4];
/* The exponent is no argument here. The kernels have the same type as those of sExp, so a caller
   has nowhere to pass one, and a replacement has to have it built in. */
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sPow2o3_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sPow2o3_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sPow3o2_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sPow3o2_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sSqr_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sSqr_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sSqrt_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sSqrt_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sInvSqrt_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sInvSqrt_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sCbrt_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sCbrt_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sInvCbrt_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sInvCbrt_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sInv_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sInv_ctab[4];
OZR_EXPORT extern efnTwoFloats* ozr_efn_kernel_sHypot_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sHypot_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sSin_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sSin_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sCos_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sCos_ctab[4];
/* One call gives two results for each argument, so these kernels need room for two vectors of
   results and cannot be called like those of sSin or sCos. The table of sModf has the same type. */
OZR_EXPORT extern efnFloatsToTwo* ozr_efn_kernel_sSinCos_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sSinCos_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sTan_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sTan_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sAsin_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sAsin_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sAcos_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sAcos_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sAtan_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sAtan_ctab[4];
/* Takes two vectors, unlike sAtan just above. Code that picks tables by name has to pick the type
   along with them. */
OZR_EXPORT extern efnTwoFloats* ozr_efn_kernel_sAtan2_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sAtan2_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sSinh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sSinh_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sCosh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sCosh_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sTanh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sTanh_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sAsinh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sAsinh_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sAcosh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sAcosh_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sAtanh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sAtanh_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sErf_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sErf_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sErfc_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sErfc_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sErfInv_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sErfInv_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sErfcInv_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sErfcInv_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sCdfNorm_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sCdfNorm_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sCdfNormInv_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sCdfNormInv_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sLGamma_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sLGamma_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sTGamma_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sTGamma_ctab[4];
/* Functions that leave little or nothing to round, from here down to sModf, have three places and
   four costs like the rest. Code that takes its index from the mode therefore needs no exception
   for them. */
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sAbs_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sAbs_ctab[4];
OZR_EXPORT extern efnTwoFloats* ozr_efn_kernel_sAdd_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sAdd_ctab[4];
OZR_EXPORT extern efnTwoFloats* ozr_efn_kernel_sSub_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sSub_ctab[4];
OZR_EXPORT extern efnTwoFloats* ozr_efn_kernel_sMul_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sMul_ctab[4];
OZR_EXPORT extern efnTwoFloats* ozr_efn_kernel_sDiv_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sDiv_ctab[4];
/* No other table of floats has this type, so a general routine for kernels of one or two vectors
   has to treat it separately. */
OZR_EXPORT extern efnFloatFraction* ozr_efn_kernel_sLinearFrac_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sLinearFrac_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sFloor_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sFloor_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sCeil_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sCeil_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sTrunc_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sTrunc_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sRound_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sRound_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sNearbyInt_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sNearbyInt_ctab[4];
OZR_EXPORT extern efnFloats* ozr_efn_kernel_sRint_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sRint_ctab[4];
OZR_EXPORT extern efnFloatsToTwo* ozr_efn_kernel_sModf_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sModf_ctab[4];

/* ---- Functions of doubles ---- */

OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dExp_ttab[3];
/* The costs are floats for kernels of every precision, so one routine can compare them for all
   tables. With pointers of 8 bytes the kernels above take 3 * 8 = 24 bytes and this array begins
   at byte 24 behind their start. A fourth kernel would move it to byte 32, and programs built with
   the old sizes would no longer find it there, so the size of the tables is part of the binary
   interface. */
OZR_EXPORT extern float ozr_efn_kernel_dExp_ctab[4];
/* The tables of doubles repeat those of floats name for name and in the same order, with d for s.
   A function added to one list needs its partner in the other to keep this so. */
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dExpm1_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dExpm1_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dLn_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dLn_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dLog10_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dLog10_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dLog1p_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dLog1p_ctab[4];
OZR_EXPORT extern efnTwoDoubles* ozr_efn_kernel_dPow_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dPow_ctab[4];
/* As with floats, the second argument is one number and not a vector, so a kernel of dPow cannot
   be put in here. */
OZR_EXPORT extern efnDoublesAndNumber* ozr_efn_kernel_dPowx_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dPowx_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dPow2o3_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dPow2o3_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dPow3o2_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dPow3o2_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dSqr_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dSqr_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dSqrt_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dSqrt_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dInvSqrt_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dInvSqrt_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dCbrt_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dCbrt_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dInvCbrt_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dInvCbrt_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dInv_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dInv_ctab[4];
OZR_EXPORT extern efnTwoDoubles* ozr_efn_kernel_dHypot_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dHypot_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dSin_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dSin_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dCos_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dCos_ctab[4];
/* The type changes together with the letter: kernels for floats and doubles never share one, even
   where the functions have the same name. A macro or template that builds the name of the table
   has to choose the type from the same letter. */
OZR_EXPORT extern efnDoublesToTwo* ozr_efn_kernel_dSinCos_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dSinCos_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dTan_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dTan_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dAsin_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dAsin_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dAcos_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dAcos_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dAtan_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dAtan_ctab[4];
OZR_EXPORT extern efnTwoDoubles* ozr_efn_kernel_dAtan2_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dAtan2_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dSinh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dSinh_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dCosh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dCosh_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dTanh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dTanh_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dAsinh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dAsinh_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dAcosh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dAcosh_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dAtanh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dAtanh_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dErf_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dErf_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dErfc_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dErfc_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dErfInv_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dErfInv_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dErfcInv_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dErfcInv_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dCdfNorm_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dCdfNorm_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dCdfNormInv_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dCdfNormInv_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dLGamma_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dLGamma_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dTGamma_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dTGamma_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dAbs_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dAbs_ctab[4];
OZR_EXPORT extern efnTwoDoubles* ozr_efn_kernel_dAdd_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dAdd_ctab[4];
OZR_EXPORT extern efnTwoDoubles* ozr_efn_kernel_dSub_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dSub_ctab[4];
OZR_EXPORT extern efnTwoDoubles* ozr_efn_kernel_dMul_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dMul_ctab[4];
OZR_EXPORT extern efnTwoDoubles* ozr_efn_kernel_dDiv_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dDiv_ctab[4];
/* Like its partner for floats, the only table of its type in this list. */
OZR_EXPORT extern efnDoubleFraction* ozr_efn_kernel_dLinearFrac_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dLinearFrac_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dFloor_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dFloor_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dCeil_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dCeil_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dTrunc_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dTrunc_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dRound_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dRound_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dNearbyInt_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dNearbyInt_ctab[4];
OZR_EXPORT extern efnDoubles* ozr_efn_kernel_dRint_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dRint_ctab[4];
OZR_EXPORT extern efnDoublesToTwo* ozr_efn_kernel_dModf_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dModf_ctab[4];

/* ---- Functions of complex floats ---- */

OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cExp_ttab[3];
/* The list for complex numbers is shorter than that for real ones. Among others, there is no
   Expm1, Log1p, InvSqrt, Hypot, SinCos or rounding to integers, so code that goes through the
   functions by name cannot take the real list and merely change the letter. */
OZR_EXPORT extern float ozr_efn_kernel_cExp_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cLn_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cLn_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cLog10_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cLog10_ctab[4];
OZR_EXPORT extern efnTwoComplexFloats* ozr_efn_kernel_cPow_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cPow_ctab[4];
OZR_EXPORT extern efnComplexFloatsAndNumber* ozr_efn_kernel_cPowx_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cPowx_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cSqrt_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cSqrt_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cSin_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cSin_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cCos_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cCos_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cTan_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cTan_ctab[4];
/* Real numbers go in and complex ones come out, so each result takes twice the room of its
   argument. That sets this type apart from the other kernels of one argument in this list. */
OZR_EXPORT extern efnComplexOfFloats* ozr_efn_kernel_cCIS_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cCIS_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cAsin_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cAsin_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cAcos_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cAcos_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cAtan_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cAtan_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cSinh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cSinh_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cCosh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cCosh_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cTanh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cTanh_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cAsinh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cAsinh_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cAcosh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cAcosh_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cAtanh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cAtanh_ctab[4];
/* The reverse of cCIS: complex numbers go in and real ones come out, here and in cArg. The results
   need half the room of the arguments. */
OZR_EXPORT extern efnFloatsOfComplex* ozr_efn_kernel_cAbs_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cAbs_ctab[4];
OZR_EXPORT extern efnFloatsOfComplex* ozr_efn_kernel_cArg_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cArg_ctab[4];
OZR_EXPORT extern efnTwoComplexFloats* ozr_efn_kernel_cAdd_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cAdd_ctab[4];
OZR_EXPORT extern efnTwoComplexFloats* ozr_efn_kernel_cSub_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cSub_ctab[4];
OZR_EXPORT extern efnTwoComplexFloats* ozr_efn_kernel_cMul_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cMul_ctab[4];
/* Has the type of cMul, so the compiler does not notice if the two are mixed up. Unlike there, the
   order of the factors matters: (1 + 2i) times the conjugate of 3 + 4i is 11 + 2i, while (3 + 4i)
   times the conjugate of 1 + 2i is 11 - 2i. */
OZR_EXPORT extern efnTwoComplexFloats* ozr_efn_kernel_cMulByConj_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cMulByConj_ctab[4];
OZR_EXPORT extern efnTwoComplexFloats* ozr_efn_kernel_cDiv_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cDiv_ctab[4];
OZR_EXPORT extern efnComplexFloats* ozr_efn_kernel_cConj_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cConj_ctab[4];

/* ---- Functions of complex doubles ---- */

OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zExp_ttab[3];
/* The tables for complex doubles repeat those for complex floats in the same order, with z for c,
   and their costs are still floats. */
OZR_EXPORT extern float ozr_efn_kernel_zExp_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zLn_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zLn_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zLog10_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zLog10_ctab[4];
OZR_EXPORT extern efnTwoComplexDoubles* ozr_efn_kernel_zPow_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zPow_ctab[4];
OZR_EXPORT extern efnComplexDoublesAndNumber* ozr_efn_kernel_zPowx_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zPowx_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zSqrt_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zSqrt_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zSin_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zSin_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zCos_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zCos_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zTan_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zTan_ctab[4];
OZR_EXPORT extern efnComplexOfDoubles* ozr_efn_kernel_zCIS_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zCIS_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zAsin_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zAsin_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zAcos_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zAcos_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zAtan_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zAtan_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zSinh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zSinh_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zCosh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zCosh_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zTanh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zTanh_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zAsinh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zAsinh_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zAcosh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zAcosh_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zAtanh_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zAtanh_ctab[4];
OZR_EXPORT extern efnDoublesOfComplex* ozr_efn_kernel_zAbs_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zAbs_ctab[4];
OZR_EXPORT extern efnDoublesOfComplex* ozr_efn_kernel_zArg_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zArg_ctab[4];
OZR_EXPORT extern efnTwoComplexDoubles* ozr_efn_kernel_zAdd_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zAdd_ctab[4];
OZR_EXPORT extern efnTwoComplexDoubles* ozr_efn_kernel_zSub_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zSub_ctab[4];
OZR_EXPORT extern efnTwoComplexDoubles* ozr_efn_kernel_zMul_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zMul_ctab[4];
OZR_EXPORT extern efnTwoComplexDoubles* ozr_efn_kernel_zMulByConj_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zMulByConj_ctab[4];
OZR_EXPORT extern efnTwoComplexDoubles* ozr_efn_kernel_zDiv_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zDiv_ctab[4];
OZR_EXPORT extern efnComplexDoubles* ozr_efn_kernel_zConj_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zConj_ctab[4];

/* ---- Gathering and scattering ----
 *
 * Their kernels take integers of either width: width is 1 for n, inc and which of 32 bits, and any
 * other number for 64 bits. */

typedef void efnWideFloatsByStride(int64_t n, const float* a, int64_t inc, float* y, int32_t width);
/* These typedefs name functions, not pointers to them, which is why the tables below add the
   asterisk. They stand inside extern "C", so for the C++ standard a kernel written in C++ has to
   be declared extern "C" as well to match them. */
typedef void efnWideDoublesByStride(int64_t n, const double* a, int64_t inc, double* y,
                                    int32_t width);
/* n and inc are passed as 64 bits whatever width says. With width 1 their values have to fit into
   32 bits, since that is what the kernel is told they are. */
typedef void efnWideComplexFloatsByStride(int64_t n, const ozrComplexFloat* a, int64_t inc,
                                          ozrComplexFloat* y, int32_t width);
typedef void efnWideComplexDoublesByStride(int64_t n, const ozrComplexDouble* a, int64_t inc,
                                           ozrComplexDouble* y, int32_t width);
/* The pointer which has no element type, so width alone tells how to read it. If 32-bit integers
   0, 2, 4 came with a width for 64 bits, a little-endian processor would read the first two as one
   number, 2 * 2^32 = 8589934592, and the kernel would go far astray. Note that width is not a size
   in bytes: 4 also means 64 bits. */
typedef void efnWideFloatsByIntegers(int64_t n, const float* a, const void* which, float* y,
                                     int32_t width);
typedef void efnWideDoublesByIntegers(int64_t n, const double* a, const void* which, double* y,
                                      int32_t width);
typedef void efnWideComplexFloatsByIntegers(int64_t n, const ozrComplexFloat* a, const void* which,
                                            ozrComplexFloat* y, int32_t width);
typedef void efnWideComplexDoublesByIntegers(int64_t n, const ozrComplexDouble* a,
                                             const void* which, ozrComplexDouble* y, int32_t width);
/* For scattering, the step follows y, the array it applies to; for gathering it follows a. The
   order of the arguments therefore differs between ...ByStride and ...ToStride, and a call cannot
   be turned round by changing the table alone. */
typedef void efnWideFloatsToStride(int64_t n, const float* a, float* y, int64_t inc, int32_t width);
typedef void efnWideDoublesToStride(int64_t n, const double* a, double* y, int64_t inc,
                                    int32_t width);
typedef void efnWideComplexFloatsToStride(int64_t n, const ozrComplexFloat* a, ozrComplexFloat* y,
                                          int64_t inc, int32_t width);
typedef void efnWideComplexDoublesToStride(int64_t n, const ozrComplexDouble* a,
                                           ozrComplexDouble* y, int64_t inc, int32_t width);
/* Here too the integers follow the array they choose from: y, where the results are scattered. As
   y is not written densely, it has to reach as far as the farthest place chosen, which may lie
   well beyond n elements. */
typedef void efnWideFloatsToIntegers(int64_t n, const float* a, float* y, const void* which,
                                     int32_t width);
typedef void efnWideDoublesToIntegers(int64_t n, const double* a, double* y, const void* which,
                                      int32_t width);
typedef void efnWideComplexFloatsToIntegers(int64_t n, const ozrComplexFloat* a, ozrComplexFloat* y,
                                            const void* which, int32_t width);
typedef void efnWideComplexDoublesToIntegers(int64_t n, const ozrComplexDouble* a,
                                             ozrComplexDouble* y, const void* which, int32_t width);

OZR_EXPORT extern efnWideFloatsByStride* ozr_efn_kernel_sPackI_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sPackI_ctab[4];
OZR_EXPORT extern efnWideFloatsByIntegers* ozr_efn_kernel_sPackV_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sPackV_ctab[4];
/* Has the same type as the table of sPackV, although the two functions read which differently. The
   compiler accepts a kernel of one in the table of the other, so take care when replacing them. */
OZR_EXPORT extern efnWideFloatsByIntegers* ozr_efn_kernel_sPackM_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sPackM_ctab[4];
OZR_EXPORT extern efnWideFloatsToStride* ozr_efn_kernel_sUnpackI_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sUnpackI_ctab[4];
OZR_EXPORT extern efnWideFloatsToIntegers* ozr_efn_kernel_sUnpackV_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sUnpackV_ctab[4];
/* Shares its type with sUnpackV in the same way as sPackM does with sPackV. */
OZR_EXPORT extern efnWideFloatsToIntegers* ozr_efn_kernel_sUnpackM_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_sUnpackM_ctab[4];

/* The six tables for each kind of number come in the same order: three that gather, then three
   that scatter. Only the type of the elements changes from group to group; the meaning of width
   does not. */
OZR_EXPORT extern efnWideDoublesByStride* ozr_efn_kernel_dPackI_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dPackI_ctab[4];
OZR_EXPORT extern efnWideDoublesByIntegers* ozr_efn_kernel_dPackV_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dPackV_ctab[4];
OZR_EXPORT extern efnWideDoublesByIntegers* ozr_efn_kernel_dPackM_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dPackM_ctab[4];
OZR_EXPORT extern efnWideDoublesToStride* ozr_efn_kernel_dUnpackI_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dUnpackI_ctab[4];
OZR_EXPORT extern efnWideDoublesToIntegers* ozr_efn_kernel_dUnpackV_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dUnpackV_ctab[4];
OZR_EXPORT extern efnWideDoublesToIntegers* ozr_efn_kernel_dUnpackM_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_dUnpackM_ctab[4];

/* An element is a whole complex number here, so inc and n count pairs of floats and not single
   floats. */
OZR_EXPORT extern efnWideComplexFloatsByStride* ozr_efn_kernel_cPackI_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cPackI_ctab[4];
OZR_EXPORT extern efnWideComplexFloatsByIntegers* ozr_efn_kernel_cPackV_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cPackV_ctab[4];
OZR_EXPORT extern efnWideComplexFloatsByIntegers* ozr_efn_kernel_cPackM_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cPackM_ctab[4];
OZR_EXPORT extern efnWideComplexFloatsToStride* ozr_efn_kernel_cUnpackI_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cUnpackI_ctab[4];
OZR_EXPORT extern efnWideComplexFloatsToIntegers* ozr_efn_kernel_cUnpackV_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cUnpackV_ctab[4];
OZR_EXPORT extern efnWideComplexFloatsToIntegers* ozr_efn_kernel_cUnpackM_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_cUnpackM_ctab[4];

OZR_EXPORT extern efnWideComplexDoublesByStride* ozr_efn_kernel_zPackI_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zPackI_ctab[4];
OZR_EXPORT extern efnWideComplexDoublesByIntegers* ozr_efn_kernel_zPackV_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zPackV_ctab[4];
OZR_EXPORT extern efnWideComplexDoublesByIntegers* ozr_efn_kernel_zPackM_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zPackM_ctab[4];
OZR_EXPORT extern efnWideComplexDoublesToStride* ozr_efn_kernel_zUnpackI_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zUnpackI_ctab[4];
OZR_EXPORT extern efnWideComplexDoublesToIntegers* ozr_efn_kernel_zUnpackV_ttab[3];
OZR_EXPORT extern float ozr_efn_kernel_zUnpackV_ctab[4];
OZR_EXPORT extern efnWideComplexDoublesToIntegers* ozr_efn_kernel_zUnpackM_ttab[3];
/* As with the other tables, three costs and the closing 0, so code that compares costs works for
   gathering and scattering unchanged. */
OZR_EXPORT extern float ozr_efn_kernel_zUnpackM_ctab[4];

#ifdef __cplusplus
}
#endif

#endif
