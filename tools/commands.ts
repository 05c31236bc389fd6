import { execFile } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

interface CommandOptions {
  cwd?: string;
  env?: NodeJS.ProcessEnv;
  /** The command is ended after this time and counts as failed. */
  timeout?: number;
}

/** Runs a command without a word, in the checkout's folder; the error of a failed one says what it printed. */
export function runQuietly(command: string, args: string[], options: CommandOptions = {}): Promise<void> {
  const cwd = join(import.meta.dirname, '..');
  return new Promise((resolve, reject) => {
    execFile(command, args, { cwd, maxBuffer: 2 ** 28, ...options }, (error, stdout, stderr) => {
      if (error) reject(new Error(`${stdout}${stderr}\n${command} ${args[0] ?? ''} failed.`.trim()));
      else resolve();
    });
  });
}

/** The first of these programs that is on the PATH. */
export function findProgram(...names: string[]): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isProgram);
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Ends the program with one sentence for the person who started it. */
export function giveUp(reason: unknown): never {
  console.error(messageOf(reason));
  process.exit(1);
}

export function messageOf(reason: unknown): string {
  return reason instanceof Error ? reason.message : String(reason);
}
