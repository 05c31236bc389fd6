/**
 * `node tools/run.mjs start` runs `start.ts` on a machine that may have no more than Node and npm: it installs the
 * packages, among them the one Node that this project runs on. Until then there is nothing but Node's own modules.
 */
import { spawn, spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const pinnedNode = 'node_modules/.bin/node';

process.chdir(dirname(dirname(fileURLToPath(import.meta.url))));
if (!packagesAreInstalled()) installPackages();
runProgram(...process.argv.slice(2));

/** npm notes in the second file what it has installed. Optional packages are for other kinds of machine. */
function packagesAreInstalled() {
  const installedFile = 'node_modules/.package-lock.json';
  if (!existsSync(pinnedNode) || !existsSync(installedFile)) return false;
  const installed = packagesIn(installedFile);
  return Object.entries(packagesIn('package-lock.json')).every(
    ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
  );
}

function packagesIn(lockFile) {
  return JSON.parse(readFileSync(lockFile, 'utf8')).packages;
}

/**
 * Older versions of npm would run every package's install script, and the voice server's can't finish everywhere.
 * So none runs but that of the package `node`, which fetches the program.
 */
function installPackages() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  // npm leaves out the parts of the build tool that its own Node could not run.
  if (major < 20 || (major === 20 && minor < 19) || major === 21 || (major === 22 && minor < 12)) {
    console.error(`Corvane needs Node 20.19, 22.12 or newer. This is ${process.version}.`);
    process.exit(1);
  }
  console.log('Installing the packages…');
  npm('ci', '--ignore-scripts', '--include=dev', '--no-audit', '--no-fund');
  npm('rebuild', 'node');
}

function npm(...args) {
  const { status } = spawnSync('npm', [...args, '--prefer-offline', '--loglevel=error'], {
    stdio: ['ignore', 'ignore', 'inherit'],
  });
  if (status !== 0) {
    console.error(`The packages could not be installed: "npm ${args[0]}" failed.`);
    process.exit(1);
  }
}

function runProgram(name, ...args) {
  const env = {
    ...process.env,
    PATH: join(process.cwd(), 'node_modules/.bin') + delimiter + process.env.PATH,
  };
  const program = spawn('node', [`tools/${name}.ts`, ...args], { stdio: 'inherit', env });
  // The program ends in its own way and time; this one waits for it.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => program.kill(signal));
  program.on('exit', (code) => process.exit(code ?? 1));
}
