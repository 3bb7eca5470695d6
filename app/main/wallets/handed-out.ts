import { HANDED_OUT_CODE } from "../../contract/error-marks.js";

/** Marks the error of a failed payment that a server had been given. Returns the same error. */
export const markHandedOut = (error: Error) => Object.assign(error, { code: HANDED_OUT_CODE });
