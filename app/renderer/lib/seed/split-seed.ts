/** The words of a seed as the main process names it. Throws with what to tell the user when there are none. */
export function splitSeed(seed: string | undefined): string[] {
  const words = seed?.match(/\S+/g);
  if (!words) throw new Error("The wallet named no words.");
  return words;
}
