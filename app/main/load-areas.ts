/** Loads modules in parallel and separately: one that fails is reported and disables only its own feature. */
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
