/** The address of a file below `app/renderer`: every page lies one folder below it. */
export function pageFileUrl(path: string): string {
  return `../${path}`;
}

/** The address of a file in the pages' shared `assets` folder. */
export function assetUrl(name: string): string {
  return pageFileUrl(`assets/${name}`);
}
