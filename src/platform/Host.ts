/** Encrypts texts so that only this user on this computer can read them. */
export type StringEncryption = {
  isAvailable(): boolean;
  encrypt(text: string): Uint8Array;
  decrypt(bytes: Uint8Array): string;
  /** Whether the text should be encrypted anew, because others may know the key that it has. */
  isOutdated(bytes: Uint8Array): boolean;
};

/** What only the desktop shell can tell the domain layer; installed before the first command. */
export type Host = {
  encryption: StringEncryption;
  documentsFolder: string;
  downloadsFolder: string;
  /**
   * Opens a file with the program that the system has for its kind; rejects with a reason in Russian. False when the system
   * has not said within a moment whether it does: some answer only when that program ends.
   */
  openPath(path: string): Promise<boolean>;
  /** Shows a file selected in the system's file manager. */
  showItemInFolder(path: string): Promise<void>;
  /** Further switches for processes that load native modules but may write nothing. */
  nativeSwitches(): Promise<string[]>;
  /** Of the program that draws the windows; null until it has answered. */
  shellVersion(): string | null;
};
