// Stands before the page's own code, which comes too late for the first draw: a dark window would begin white.
try {
  const { theme, textSize } = JSON.parse(localStorage.getItem("korvan_last_look") ?? "{}");
  const isDark =
    theme === "dark" || (theme === "system" && matchMedia("(prefers-color-scheme: dark)").matches);
  if (theme) document.documentElement.dataset.theme = isDark ? "dark" : "light";
  if (textSize) document.documentElement.dataset.textSize = textSize;
} catch {
  // The page's own code sets the look in any case.
}
