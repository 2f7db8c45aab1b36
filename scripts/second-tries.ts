/** Names, at the end of a run, the tests that passed only when they were tried again: something in them depends on luck. */
import type { Reporter, TestCase } from 'vitest/node';

export default class SecondTries implements Reporter {
  readonly #lucky: string[] = [];

  onTestCaseResult(test: TestCase): void {
    if (test.diagnostic()?.flaky) this.#lucky.push(`${test.module.relativeModuleId}: ${test.fullName}`);
  }

  onTestRunEnd(): void {
    if (this.#lucky.length > 0) console.log(`\nPassed at the second try only:\n${this.#lucky.join('\n')}`);
  }
}
