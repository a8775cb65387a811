// Runs first in processes that load native modules but may not copy them. The address of this file says behind its
// question mark which path stands for which module.

const copies = new URL(import.meta.url).searchParams;
const standardLoad = process.dlopen;

process.dlopen = (module, fileName, ...flags) =>
  standardLoad(module, copies.get(fileName) ?? fileName, ...flags);
