import { statSync } from "node:fs";

/** Whether two paths lead to one file. Throws if either file is missing. */
export function isSameFile(one: string, other: string): boolean {
  // On NTFS, file numbers are often too large for ordinary numbers.
  const [first, second] = [one, other].map((file) => statSync(file, { bigint: true }));
  return first!.ino === second!.ino && first!.dev === second!.dev;
}
