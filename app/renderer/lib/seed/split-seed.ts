/** Splits a seed from the main process into words. Throws with the message for the user if there are none. */
export function splitSeed(seed: string | undefined): string[] {
  const words = seed?.match(/\S+/g);
  if (!words) throw new Error("The wallet returned no seed phrase.");
  return words;
}
