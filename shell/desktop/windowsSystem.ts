import { spawnSync } from "node:child_process";

const LOGIN_KEY = "HKCU:\\Software\\Microsoft\\Windows\\CurrentVersion\\Run";
const LIMIT_MS = 15_000;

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

/** Whether the user has seen and closed the box. */
export function showWindowsBox(title: string, text: string, limitMs: number) {
  const script = `Add-Type -AssemblyName System.Windows.Forms
     [System.Windows.Forms.MessageBox]::Show($in.text, $in.title) | Out-Null`;
  try {
    runPowerShell(script, { title, text }, limitMs);
    return true;
  } catch {
    return false;
  }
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

/** The script finds `values` in `$in`; they come as data, so no text in them can act as a command. */
function runPowerShell(script: string, values: Record<string, string>, limitMs = LIMIT_MS) {
  const { status, stdout, stderr, error } = spawnSync(
    "powershell.exe",
    [
      "-NoProfile",
      "-NonInteractive",
      "-Command",
      `$ErrorActionPreference = 'Stop'
       $text = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String([Console]::In.ReadLine()))
       $in = $text | ConvertFrom-Json
       ${script}`,
    ],
    {
      input: `${Buffer.from(JSON.stringify(values)).toString("base64")}\n`,
      encoding: "utf8",
      timeout: limitMs,
      windowsHide: true,
    },
  );
  if (error) throw error;
  if (status !== 0) throw new Error(`Windows refused: ${stderr.trim()}`);
  return stdout.trim();
}
