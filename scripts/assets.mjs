// Images that come from packages: the name below the pages' `assets` folder, and where it lies in
// `node_modules`.
export const packagedAssets = {
  "xmr.png": "cryptocurrency-icons/128/color/xmr.png",
  "btc.svg": "cryptocurrency-icons/svg/color/btc.svg",
  "eth.svg": "cryptocurrency-icons/svg/color/eth.svg",
  "zec.svg": "cryptocurrency-icons/svg/color/zec.svg",
  "ltc.svg": "cryptocurrency-icons/svg/color/ltc.svg",
};
