/** The URL of a file in `app/renderer`, relative to a page: every page is in a folder directly below. */
export function pageFileUrl(path: string): string {
  return `../${path}`;
}

/** The URL of a file in the pages' shared `assets` folder. */
export function assetUrl(name: string): string {
  return pageFileUrl(`assets/${name}`);
}
