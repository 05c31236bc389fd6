import { writeFileSync } from 'node:fs';
import type { Reporter, TestCase, TestModule, TestSpecification } from 'vitest/node';

/** Beside Vitest's `minimal` reporter: shows that a long run is alive, and leaves its outcome for `test.ts`. */
export default class TallyReporter implements Reporter {
  private filesDone = 0;
  private timer: NodeJS.Timeout | undefined;

  onTestRunStart(files: readonly TestSpecification[]): void {
    this.timer = setInterval(
      () => console.log(`${this.filesDone} of ${files.length} files…`),
      60_000,
    ).unref();
  }

  onTestModuleEnd(): void {
    this.filesDone += 1;
  }

  onTestRunEnd(files: readonly TestModule[]): void {
    clearInterval(this.timer);
    const tests = files.flatMap((file) => [...file.children.allTests()]);
    const passed = tests.filter((test) => test.result().state === 'passed');
    const failed = tests.filter((test) => test.result().state === 'failed');
    const tally = {
      passed: passed.length,
      failed: failed.length,
      skipped: tests.length - passed.length - failed.length,
      repeated: passed.filter((test) => test.diagnostic()?.flaky).map(describeRepeated),
    };
    if (process.env.TALLY_FILE) writeFileSync(process.env.TALLY_FILE, JSON.stringify(tally));
  }
}

/** The test's name, and why and where each failed attempt ended: all there is to find the race by. */
function describeRepeated(test: TestCase): string {
  const reasons = (test.result().errors ?? []).map(({ message, stacks }) => {
    // A helper's line says nothing without that of the test.
    const lines = (stacks ?? []).filter(({ file }) => file === test.module.moduleId).map(({ line }) => line);
    return `    ${lines.length > 0 ? `line ${lines.join(' from ')}: ` : ''}${message.split('\n')[0]}`;
  });
  return [`  ${test.module.relativeModuleId} > ${test.fullName}`, ...reasons].join('\n');
}
