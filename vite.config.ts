import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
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

const PDF_READER = join(import.meta.dirname, "node_modules/pdfjs-dist");

/** Puts beside the pages what a PDF may need to be drawn: fonts, tables of characters, decoders of scans. */
const pdfFiles: Plugin = {
  name: "pdf-files",
  configureServer: ({ middlewares }) => {
    middlewares.use("/pdf", ({ url = "" }, response) => {
      const file = pdfFileNames().find((name) => url === `/${name}`);
      response.setHeader(
        "Content-Type",
        file?.endsWith(".js") ? "text/javascript" : "application/octet-stream",
      );
      response.statusCode = file ? 200 : 404;
      response.end(file && readFileSync(join(PDF_READER, file)));
    });
  },
  generateBundle() {
    for (const name of pdfFileNames()) {
      this.emitFile({ type: "asset", fileName: `pdf/${name}`, source: readFileSync(join(PDF_READER, name)) });
    }
  },
};

function pdfFileNames() {
  const filesIn = (folder: string) =>
    readdirSync(join(PDF_READER, folder)).map((name) => `${folder}/${name}`);
  const decoders = filesIn("wasm").filter((name) => /nowasm_fallback\.js$|LICENSE/.test(name));
  return ["LICENSE", ...filesIn("cmaps"), ...filesIn("standard_fonts"), ...decoders];
}

// Without the React plug-in on purpose: its inline script would not pass the page's content security policy.
export default defineConfig({
  root: "src/renderer",
  base: "/",
  plugins: [inlineStyles, pdfFiles],
  build: {
    outDir: "../../build/renderer",
    emptyOutDir: true,
    // The policy forbids fonts and scripts that stand inside the page as data.
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    // The pages come from the disk, where one large file is read faster than many small ones.
    chunkSizeWarningLimit: 2000,
  },
});
