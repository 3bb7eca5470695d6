/** The address of a file below `app/renderer`, from a page at any depth. */
export function pageFileUrl(path: string): string {
  const [renderer] = /^.*\/renderer\//.exec(location.pathname)!;
  return renderer + path;
}

/** The address of a file in the shared `assets` folder. */
export function assetUrl(name: string): string {
  return pageFileUrl(`assets/${name}`);
}
