// Node loads this before the application, whose requests to outside services then go to their stand-ins.

/** The stand-ins' addresses, each by the beginning of the addresses that it replaces. */
const standIns = Object.entries(JSON.parse(process.env.STAND_IN_ADDRESSES ?? "{}"));
const reach = globalThis.fetch;

/** @type {typeof fetch} */
globalThis.fetch = (address, request) => {
  const asked = String(address);
  const [beginning = "", standIn = ""] = standIns.find(([start]) => asked.startsWith(start)) ?? [];
  return reach(beginning ? standIn + asked.slice(beginning.length) : address, request);
};
