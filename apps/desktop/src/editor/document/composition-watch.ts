/** Tells whether a keyboard shows a word that isn't taken yet. The view's own flag is off too early, at a key. */
export function watchComposition() {
  let isOn = false;
  return {
    isOn: () => isOn,
    /** For a plugin's `handleDOMEvents`. */
    handlers: {
      compositionupdate: () => {
        isOn = true;
        return false;
      },
      compositionend: () => {
        isOn = false;
        return false;
      },
    },
  };
}
