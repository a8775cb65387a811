/**
 * Makes an argument a part of the command in a desktop entry. It is quoted only where it must be, because not every
 * desktop reads quoted commands.
 */
export function quoteForEntry(argument: string) {
  const literal = argument.replaceAll("%", "%%");
  if (!/[\s"'\\><~|&;$*?#()`]/.test(literal)) return literal;
  // A backslash counts twice: in the text of the file, then in the command.
  return `"${literal.replace(/["`$\\]/g, "\\$&").replaceAll("\\", "\\\\")}"`;
}
