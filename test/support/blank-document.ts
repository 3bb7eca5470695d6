// Lets modules of the pages run in Node, without a page: every element exists, and changes to it have no
// effect.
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
