import eslint from "@eslint/js";
import { importX, createNodeResolver } from "eslint-plugin-import-x";
import { createTypeScriptImportResolver } from "eslint-import-resolver-typescript";
import { tsImport } from "tsx/esm/api";
import tseslint from "typescript-eslint";

/** @type {import("./app/contract/networks.ts")} */
const { CHAINS } = await tsImport("./app/contract/networks.ts", import.meta.url);

/** Import rules for one side of the application: no network imports another, and no shared folder imports a network. */
function keepNetworksApart(side, shared) {
  const folders = CHAINS.map((chain) => `./app/${side}/${chain}`);
  const others = (own) => folders.filter((folder) => folder !== own);
  return [
    ...folders.map((folder) => ({ target: folder, from: others(folder) })),
    ...shared.map((folder) => ({ target: `./app/${side}/${folder}`, from: folders })),
  ];
}

// The folders around an open wallet, from the top layer down: each may only import from the layers below it.
const floors = ["wallet-page", "chooser", "swap-view", "swap", "session", "groups", "page"].map(
  (room) => `./app/renderer/lib/${room}`,
);

// The application's folders, and the folders that each of them must not import from.
const closedDoors = [
  { target: "./app/renderer", from: ["./app/main", "./app/shell", "./peers", "./test"] },
  { target: "./app/main", from: ["./app/renderer", "./peers", "./test"] },
  { target: "./app/shell", from: ["./app/main", "./app/renderer", "./app/contract"] },
  { target: "./app/contract", from: ["./app/main", "./app/renderer", "./app/shell"] },
  // The main process may only import the shell's public interface.
  { target: "./app/main", from: "./app/shell", except: ["./index.ts"] },
  ...keepNetworksApart("renderer", ["lib", "start", "closing-panel"]),
  ...floors.slice(1).map((target, above) => ({ target, from: floors.slice(0, above + 1) })),
  ...keepNetworksApart("main", [
    "wallet-program",
    "wallets",
    "config",
    "addresses",
    "ipc",
    "plugins",
    "groups",
    "contacts",
    "notes",
    "swap",
    "ethereum-rpc",
  ]),
];

export default tseslint.config(
  { ignores: ["dist/", "release/", "node_modules/"] },
  eslint.configs.recommended,
  {
    files: ["**/*.ts", "**/*.tsx"],
    extends: [tseslint.configs.recommendedTypeChecked],
    languageOptions: {
      parserOptions: { projectService: true, tsconfigRootDir: import.meta.dirname },
    },
    plugins: { "import-x": importX },
    settings: {
      "import-x/resolver-next": [createTypeScriptImportResolver(), createNodeResolver()],
    },
    rules: {
      "import-x/no-restricted-paths": ["error", { zones: closedDoors }],
      "import-x/no-cycle": ["error", { ignoreExternal: true }],
      "import-x/order": [
        "error",
        {
          groups: ["builtin", "external", "parent", "sibling", "index"],
          alphabetize: { order: "asc" },
          "newlines-between": "ignore",
        },
      ],
      "@typescript-eslint/consistent-type-imports": "error",
      "@typescript-eslint/switch-exhaustiveness-check": [
        "error",
        { considerDefaultExhaustiveForUnions: true },
      ],
      // An async function without an await is fine: it may implement an asynchronous interface.
      "@typescript-eslint/require-await": "off",
      "@typescript-eslint/no-unused-vars": ["error", { argsIgnorePattern: "^_" }],
    },
  },
  {
    files: ["test/**"],
    rules: {
      // Some modules have to be imported first, because they prepare what the next ones read as they load.
      "import-x/order": "off",
      // node:test returns promises that its runner awaits.
      "@typescript-eslint/no-floating-promises": [
        "error",
        {
          allowForKnownSafeCalls: [
            { from: "package", package: "node:test", name: ["test", "it", "describe", "suite"] },
          ],
        },
      ],
    },
  },
  {
    files: ["**/*.mjs", "**/*.js"],
    languageOptions: {
      globals: {
        process: "readonly",
        console: "readonly",
        Buffer: "readonly",
        URL: "readonly",
        setTimeout: "readonly",
        clearTimeout: "readonly",
        performance: "readonly",
        fetch: "readonly",
      },
    },
  },
);
