/**
 * Makes the browser compile all of a script while it loads, on a thread of its own. By itself it would compile each function
 * when that is first called, with the person waiting. For scripts of which much runs at once; in others it wastes work.
 */
import type { Plugin } from 'vite';

/** Chromium reads it in the first line alone. */
const HINT = '//# allFunctionsCalledOnLoad\n';

/** `names` are those of the build's groups. */
export function compileHints(names: readonly string[]): Plugin {
  return {
    name: 'compile-hints',
    apply: 'build',
    generateBundle(_, bundle) {
      for (const output of Object.values(bundle)) {
        if (output.type === 'chunk' && names.includes(output.name)) output.code = HINT + output.code;
      }
    },
  };
}
