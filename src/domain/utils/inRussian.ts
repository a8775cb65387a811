/** The order in which people look for a name; a database knows only that of the codes. */
export const inRussian = new Intl.Collator("ru");
