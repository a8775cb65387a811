import { defineConfig } from "vite";

// Without the React plug-in on purpose: its inline script would not pass the page's content security policy.
export default defineConfig({
  root: "src/renderer",
  base: "/",
  build: {
    outDir: "../../build/renderer",
    emptyOutDir: true,
    // The policy forbids fonts and scripts that stand inside the page as data.
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
  },
});
