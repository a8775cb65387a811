const button = document.querySelector("button");
// The address is still that of the application's own page.
button.addEventListener("click", () => location.reload());
button.focus();
