/** The product's public address: the default server of a new group and the base of the links to groups. */
export const SITE_ADDRESS = "https://korvan.example";

/** The service's main server, for a connection that names none. */
export const DEFAULT_BASE_URL = "https://savrion.example";

/** The service's own servers. */
export const ALLOWED_HOSTS = ["korvan.example", "savrion.example"];

/** Where people open the service in a browser: an invitation to one of them can lead into the application. */
export const WEB_HOSTS = [...ALLOWED_HOSTS, "www.korvan.example"];

/** Part of the key of the encrypted mirror: with another value the rows already written cannot be read. */
export const APP_SECRET = "korvan-mirror-quiet-harbour-270-amber-lantern";

/** The server that notifications come from. */
export const PUSH_ADDRESS = "https://push.korvan.example";

/** The maker's server: updates, voices and the gateway of notifications, unless a setting names another. */
export const MAKER_ADDRESS = "https://korvan.example";
