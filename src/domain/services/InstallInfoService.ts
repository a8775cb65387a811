/** What the system knows about this installation. Only phones keep such a record, so a desktop has none. */
export class InstallInfoService {
  async getFirstInstallTime(): Promise<number | null> {
    return null;
  }

  async getLastUpdateTime(): Promise<number | null> {
    return null;
  }

  async getApkSignatureSha256(): Promise<string | null> {
    return null;
  }

  async getRequestedPermissions(): Promise<string[]> {
    return [];
  }
}
