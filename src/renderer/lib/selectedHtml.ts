const FORMS = /^(h\d|p|b|strong|i|em|code|pre|table|tbody|thead|tr|td|th)$/;
const LAST_IS_BLOCK = /<\/(div|h\d|p|pre|t\w+)>$/;

/**
 * The headings, bold and italic words, code and tables of what is selected, in its lines but without the colours and fonts
 * of the screen. Null where there are only lines: as plain text they take on the look of where they are pasted.
 */
export function selectedHtml(range: Range) {
  const { commonAncestorContainer: node } = range;
  let block = node instanceof Element ? node : node.parentElement;
  while (block && /^(inline|table-(?!cell))/.test(getComputedStyle(block).display)) {
    block = block.parentElement;
  }
  if (!block) return null;
  // A part of a heading, of code or of a cell is mere words, which may go into the middle of a line.
  const isWhole = /^(h\d|pre)$/.test(block.localName) && String(range) === block.textContent;
  const nodes = isWhole || block.localName === "table" ? [block] : [...block.childNodes];
  const html = nodes.map((child) => write(child, range)).join("");
  return /<(?!\/|div|p>|br)/.test(html) ? html : null;
}

function write(node: Node, range: Range): string {
  const isCell = /^T[DH]$/.test(node.nodeName);
  if (!range.intersectsNode(node)) {
    // Of several rows the first would stand under the wrong columns without them.
    return isCell && node.parentNode !== range.commonAncestorContainer ? "<td></td>" : "";
  }
  if (node instanceof Text) return writeText(node, range);
  if (!(node instanceof HTMLElement)) return "";
  const name = node.localName;
  if (name === "br") return "<br>";
  const { display, cssFloat } = getComputedStyle(node);
  // What stands in a field is not selected.
  if (display === "none" || /^(select|textarea)$/.test(name)) return "";
  const content = Array.from(node.childNodes, (child) => write(child, range)).join("");
  if (!content && !isCell) return "";
  const html = FORMS.test(name) ? `<${name}>${content}</${name}>` : content;
  // Spreadsheets begin a new row at the end of a line, and not at that of a block.
  const isInLine = display.startsWith("inline") || cssFloat !== "none";
  return isInLine || LAST_IS_BLOCK.test(html) ? html : `<div>${html}<br></div>`;
}

function writeText(node: Text, range: Range) {
  const parent = node.parentElement ?? document.body;
  const { userSelect, whiteSpaceCollapse } = getComputedStyle(parent);
  if (userSelect === "none") return "";
  const start = node === range.startContainer ? range.startOffset : 0;
  const end = node === range.endContainer ? range.endOffset : undefined;
  const html = node.data.slice(start, end).replaceAll("&", "&amp;").replaceAll("<", "&lt;");
  if (whiteSpaceCollapse === "collapse") return html;
  const lines = html.replaceAll("\n", "<br>");
  // Blanks in code stay what they are: it may be run from where it is pasted.
  const holdsGaps = whiteSpaceCollapse === "preserve" && parent.localName !== "pre";
  return holdsGaps ? lines.replace(/ (?= )/g, "\u00a0") : lines;
}
