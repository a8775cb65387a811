/** The proxy that a variable of the system names. As other programs do, the variables may leave out the scheme. */
export function proxyAddress(name: "HTTPS_PROXY" | "HTTP_PROXY", variables = process.env) {
  const address = variables[name.toLowerCase()] || variables[name];
  return address && !address.includes("://") ? `http://${address}` : address;
}
