import eslint from "@eslint/js";
import { importX, createNodeResolver } from "eslint-plugin-import-x";
import { createTypeScriptImportResolver } from "eslint-import-resolver-typescript";
import tseslint from "typescript-eslint";

// Each room of the application, and the rooms that it may not import from.
const closedDoors = [
  { target: "./app/renderer", from: ["./app/main", "./app/shell", "./peers", "./test"] },
  { target: "./app/main", from: ["./app/renderer", "./peers", "./test"] },
  { target: "./app/shell", from: ["./app/main", "./app/renderer", "./app/bridge"] },
  { target: "./app/bridge", from: ["./app/main", "./app/renderer", "./app/shell"] },
  // The main process sees the desktop through its one interface only.
  { target: "./app/main", from: "./app/shell", except: ["./index.ts"] },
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
      "@typescript-eslint/consistent-type-imports": "error",
      "@typescript-eslint/switch-exhaustiveness-check": [
        "error",
        { considerDefaultExhaustiveForUnions: true },
      ],
      // An async function without an await is how a module keeps to an asynchronous interface.
      "@typescript-eslint/require-await": "off",
      "@typescript-eslint/no-unused-vars": ["error", { argsIgnorePattern: "^_" }],
    },
  },
  {
    files: ["test/**"],
    rules: {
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
