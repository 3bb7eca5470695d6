/** Loads modules side by side, each by itself: one that fails costs only what it does, and is reported. */
export async function loadAreas(
  folder: string,
  areas: Record<string, () => Promise<unknown>>,
): Promise<void> {
  await Promise.all(
    Object.entries(areas).map(async ([label, load]) => {
      try {
        await load();
      } catch (error) {
        const { report } = await import("./crash-reporter/index.js");
        report("require-failed", error, { label, mod: `${folder}/${label}` });
      }
    }),
  );
}
