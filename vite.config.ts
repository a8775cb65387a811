import { defineConfig, type Plugin } from "vite";

/** Puts the styles into the page itself, so that its splash is drawn with the first file that arrives. */
const inlineStyles: Plugin = {
  name: "inline-styles",
  apply: "build",
  transformIndexHtml: {
    order: "post",
    handler: (html, { bundle = {} }) =>
      html.replace(/<link rel="stylesheet"[^>]* href="\/([^"]+)">/g, (link, fileName) => {
        const styles = bundle[fileName];
        return styles?.type === "asset" ? `<style>${styles.source}</style>` : link;
      }),
  },
};

// Without the React plug-in on purpose: its inline script would not pass the page's content security policy.
export default defineConfig({
  root: "src/renderer",
  base: "/",
  plugins: [inlineStyles],
  build: {
    outDir: "../../build/renderer",
    emptyOutDir: true,
    // The policy forbids fonts and scripts that stand inside the page as data.
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
  },
});
