// For modules that run in Node with no page around them: every element is there, and what is done to it
// changes nothing.
function noop(): void {}

const blank: unknown = new Proxy(noop, {
  get(_target, name) {
    if (name === Symbol.toPrimitive) return () => "";
    if (name === Symbol.iterator) return () => [][Symbol.iterator]();
    return blank;
  },
  apply: () => blank,
  set: () => true,
});

Object.assign(globalThis, {
  document: blank,
  ResizeObserver: class {
    observe(): void {}
  },
});
