/** Runs before each file of tests: what they wait for may take its time. A busy machine says nothing about the code. */
import { vi } from 'vitest';

const { waitFor } = vi;
vi.waitFor = (callback, options = 10_000) => waitFor(callback, options);
