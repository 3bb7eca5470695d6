// Addresses of endpoints can contain access tokens, so whatever is shown, logged or thrown names only hosts.

/** The host, with the port where the address names one. */
export function redactEndpoint<T extends string | null | undefined>(url: T): T | string {
  if (!url) return url;
  return URL.canParse(url) ? new URL(url).host : "rpc endpoint";
}
