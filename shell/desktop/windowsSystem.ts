import { spawnSync } from "node:child_process";
import { callWindows, wideText } from "./callWindows.ts";

const LOGIN_KEY = "HKCU:\\Software\\Microsoft\\Windows\\CurrentVersion\\Run";
const LIMIT_MS = 15_000;

const CURRENT_USER = 0xffffffff80000001n;
const FOLDERS_KEY = "Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders";
/** Under these names the registry has them. */
const FOLDER_VALUES = {
  desktop: "Desktop",
  documents: "Personal",
  downloads: "{374DE290-123F-4565-9164-39C4925E467B}",
};
export type UserFolder = keyof typeof FOLDER_VALUES;
/** Who asks for a plain text gets it with its variables filled in. */
const PLAIN_TEXT = 2;
const PATH_BYTES = 2048;

/** Where the user keeps this folder, which may be in a cloud or on another disk; null when Windows doesn't tell. */
export function findWindowsFolder(name: UserFolder) {
  const path = Buffer.alloc(PATH_BYTES);
  const size = Buffer.alloc(4);
  size.writeUInt32LE(PATH_BYTES);
  const place = [CURRENT_USER, wideText(FOLDERS_KEY), wideText(FOLDER_VALUES[name])];
  try {
    const failure = callWindows("advapi32.dll", "RegGetValueW", ...place, PLAIN_TEXT, null, path, size);
    // The size counts the zero at the end.
    return failure ? null : path.toString("utf16le", 0, size.readUInt32LE() - 2) || null;
  } catch {
    return null;
  }
}

/** Bytes that only this Windows user can turn back. */
export function protectBytes(bytes: Buffer) {
  return Buffer.from(runPowerShell(protection("Protect"), { bytes: bytes.toString("base64") }), "base64");
}

export function unprotectBytes(bytes: Buffer) {
  return Buffer.from(runPowerShell(protection("Unprotect"), { bytes: bytes.toString("base64") }), "base64");
}

export function writeShortcut(path: string, link: { target: string; description: string }) {
  runPowerShell(
    `$link = (New-Object -ComObject WScript.Shell).CreateShortcut($in.path)
     $link.TargetPath = $in.target; $link.Description = $in.description; $link.Save()`,
    { path, ...link },
  );
}

export function createLoginItem(name: string, executable: string) {
  const entry = { key: LOGIN_KEY, name, command: `"${executable}"` };
  return {
    get() {
      const found = runPowerShell(
        "(Get-ItemProperty -Path $in.key -Name $in.name -ErrorAction SilentlyContinue) -ne $null",
        entry,
      );
      return { openAtLogin: found === "True" };
    },
    set({ openAtLogin }: { openAtLogin: boolean }) {
      runPowerShell(
        openAtLogin
          ? "Set-ItemProperty -Path $in.key -Name $in.name -Value $in.command"
          : "Remove-ItemProperty -Path $in.key -Name $in.name -ErrorAction SilentlyContinue",
        entry,
      );
    },
  };
}

/** The tool that shows a box until the user closes it. */
export function windowsBoxTool(title: string, text: string) {
  const script = `Add-Type -AssemblyName System.Windows.Forms
     [System.Windows.Forms.MessageBox]::Show($in.text, $in.title) | Out-Null`;
  return powerShell(script, { title, text });
}

export function registerWindowsUrlScheme(scheme: string, command: string) {
  runPowerShell(
    `New-Item -Path "$($in.key)\\shell\\open\\command" -Force | Out-Null
     Set-ItemProperty -Path $in.key -Name 'URL Protocol' -Value ''
     Set-ItemProperty -Path "$($in.key)\\shell\\open\\command" -Name '(default)' -Value $in.command`,
    { key: `HKCU:\\Software\\Classes\\${scheme}`, command },
  );
}

const protection = (action: "Protect" | "Unprotect") =>
  `Add-Type -AssemblyName System.Security
   $bytes = [Convert]::FromBase64String($in.bytes)
   [Convert]::ToBase64String([Security.Cryptography.ProtectedData]::${action}($bytes, $null, 'CurrentUser'))`;

function runPowerShell(script: string, values: Record<string, string>) {
  const { program, args, input } = powerShell(script, values);
  const { status, stdout, stderr, error } = spawnSync(program, args, {
    input,
    encoding: "utf8",
    timeout: LIMIT_MS,
    windowsHide: true,
  });
  if (error) throw error;
  if (status !== 0) throw new Error(`Windows refused: ${stderr.trim()}`);
  return stdout.trim();
}

/** The script finds `values` in `$in`; they come as data, so no text in them can act as a command. */
function powerShell(script: string, values: Record<string, string>) {
  const command = `$ErrorActionPreference = 'Stop'
    $text = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String([Console]::In.ReadLine()))
    $in = $text | ConvertFrom-Json
    ${script}`;
  return {
    program: "powershell.exe",
    args: ["-NoProfile", "-NonInteractive", "-Command", command],
    input: `${Buffer.from(JSON.stringify(values)).toString("base64")}\n`,
  };
}
