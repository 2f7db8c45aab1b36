/**
 * Asks only the plugins that answer. Each key puts more than a dozen questions to a hundred plugins, of which a few have
 * anything to say to each.
 */
import type { Plugin } from '@milkdown/kit/prose/state';
import type { EditorProps, EditorView } from '@milkdown/kit/prose/view';

type Question = keyof EditorProps;

/** Called once all plugins have what they answer with. */
export function askFewPlugins(view: EditorView): void {
  const answers = new Map<Question, readonly unknown[]>();
  let asked: readonly Plugin[] | undefined;

  const answersOf = (question: Question): readonly unknown[] => {
    const { plugins } = view.state;
    if (plugins !== asked) answers.clear();
    asked = plugins;
    let given = answers.get(question);
    if (!given) {
      given = plugins.map(({ props }) => props[question]).filter((answer) => answer != null);
      if (question === 'handleDOMEvents') given = [inOne(given as readonly Listeners[])];
      answers.set(question, given);
    }
    return given;
  };

  view.someProp = (question: Question, ask?: (answer: never) => unknown) => {
    const own = view.props[question];
    for (const answer of own == null ? answersOf(question) : [own, ...answersOf(question)]) {
      const result = ask ? ask(answer as never) : answer;
      if (result) return result;
    }
    return undefined;
  };
}

type Listener = (view: EditorView, event: Event) => boolean | void;
type Listeners = Readonly<Record<string, Listener>>;

/** Joins the event listeners of several plugins, so that each kind of event is asked for once. */
function inOne(all: readonly Listeners[]): Listeners {
  const types = new Set(all.flatMap((listeners) => Object.keys(listeners)));
  const listenersTo = (type: string) => all.flatMap((listeners) => listeners[type] ?? []);
  const hear = (listeners: readonly Listener[]): Listener => {
    return (view, event) => listeners.some((listen) => listen(view, event) || event.defaultPrevented);
  };
  return Object.fromEntries(Array.from(types, (type) => [type, hear(listenersTo(type))]));
}
