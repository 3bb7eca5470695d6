// Images that come from packages: the name below the pages' `assets` folder, and where it lies in
// `node_modules`.
export const packagedAssets = {
  "xmr.png": "cryptocurrency-icons/128/color/xmr.png",
  "btc.svg": "cryptocurrency-icons/svg/color/btc.svg",
  "eth.svg": "cryptocurrency-icons/svg/color/eth.svg",
  "bch.svg": "cryptocurrency-icons/svg/color/bch.svg",
  "sol.svg": "cryptocurrency-icons/svg/color/sol.svg",
  "zec.svg": "cryptocurrency-icons/svg/color/zec.svg",
  "ltc.svg": "cryptocurrency-icons/svg/color/ltc.svg",
  "zavar/bnb.png": "cryptocurrency-icons/128/color/bnb.png",
  "zavar/dai.png": "cryptocurrency-icons/128/color/dai.png",
  "flags/de.svg": "@twemoji/svg/1f1e9-1f1ea.svg",
  "flags/globe.svg": "@twemoji/svg/1f310.svg",
  "flags/kr.svg": "@twemoji/svg/1f1f0-1f1f7.svg",
  "flags/mx.svg": "@twemoji/svg/1f1f2-1f1fd.svg",
  "flags/nl.svg": "@twemoji/svg/1f1f3-1f1f1.svg",
  "flags/sg.svg": "@twemoji/svg/1f1f8-1f1ec.svg",
  "flags/us.svg": "@twemoji/svg/1f1fa-1f1f8.svg",
  "flags/za.svg": "@twemoji/svg/1f1ff-1f1e6.svg",
};
