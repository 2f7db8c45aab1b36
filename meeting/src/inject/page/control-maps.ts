/**
 * Which control of the meeting page is found by which words, for each platform. The pages offer nothing else to hold
 * on to, and show English or Spanish, sometimes both on one screen, so every entry carries both.
 */
export interface ControlRule {
  /** Patterns of the element's label. */
  readonly a?: readonly RegExp[];
  /** Patterns of its text, as long as that is short, or of its label. */
  readonly t?: readonly RegExp[];
  /** A selector that is tried before the words. */
  readonly q?: string;
  /** The opener whose menu holds the control. */
  readonly via?: string;
  /** The words of the confirmation that follows the press. */
  readonly confirm?: readonly RegExp[];
  /** Without that confirmation the press has failed. */
  readonly must?: true;
  /** Only offered to a host. */
  readonly host?: true;
  /** Found even under a dialog, from which the page hides it. */
  readonly covered?: true;
}

interface ControlMap {
  /** The boxes of the page's own bar, where they have stable names. */
  readonly bar: readonly string[];
  readonly panel?: string;
  /** The box in which the page writes down what people say. */
  readonly captions: string;
  readonly openers: ReadonlyMap<string, ControlRule>;
  /** In the order in which the app is told of them. */
  readonly controls: ReadonlyMap<string, ControlRule>;
}

const ZOOM: ControlMap = {
  // Not the whole footer: it also holds the confirmation of leaving.
  bar: ['.footer__btns-container', '#sdk-footer-sortable-list', '.meeting-header'],
  panel: '.zm-popup__inner-wrapper',
  captions: '[class*="live-transcription-subtitle"]',
  openers: new Map<string, ControlRule>([
    ['more', { a: [/^(m[aá]s controles de reuni[oó]n|more meeting controls)$/i] }],
    ['react', { a: [/^(react|reaccionar)$/i], t: [/^(react|reaccionar)$/i], via: 'more' }],
  ]),
  controls: new Map<string, ControlRule>([
    [
      'MUTE',
      {
        a: [/^(un)?mute my microphone$/i, /^(silenciar|reactivar|activar)( el sonido de)? (mi )?micr[oó]fono$/i],
      },
    ],
    ['VIDEO', { a: [/^(start|stop) my video$/i, /^(iniciar|detener) (mi )?v[ií]deo$/i] }],
    ['CHAT', { a: [/^(open|close) the chat panel$/i, /^(abrir|cerrar) el panel (de|del) chat$/i] }],
    [
      'PARTICIPANTS',
      {
        a: [
          /^(open|close) the participants list pane$/i,
          /^(abrir|cerrar) (el panel de |la lista de )?participantes$/i,
        ],
        t: [/^(participantes|participants)$/i],
        via: 'more',
      },
    ],
    ['CAPTIONS', { t: [/^(mostrar|ocultar) subt[ií]tulos$/i, /^(show|hide) captions$/i], via: 'more' }],
    [
      'INCOMING_VIDEO',
      {
        t: [/^(detener|iniciar|reanudar) (el )?v[ií]deo entrante$/i, /^(stop|start) incoming video$/i],
        via: 'more',
      },
    ],
    ['DISCONNECT_AUDIO', { t: [/^(disconnect audio|desconectar (el )?audio)$/i], via: 'more' }],
    [
      'JOIN_AUDIO',
      {
        a: [/^(join audio|entrar al audio|unirse al audio|conectar (el )?audio)$/i],
        t: [/^(join audio|entrar al audio|unirse al audio|conectar (el )?audio)$/i],
        confirm: [
          /^(join audio by computer|join with computer audio|call using internet audio)$/i,
          /^entrar al audio (por|de la|con la) computadora$/i,
          /^unirse (con el|al) audio (del|de la) (equipo|ordenador|computadora)$/i,
        ],
      },
    ],
    ['REACTIONS', { a: [/^(react|reaccionar)$/i], t: [/^(react|reaccionar)$/i], via: 'more' }],
    [
      'RAISE_HAND',
      {
        a: [/^(levantar|bajar) (la )?mano$/i, /^(raise|lower) hand$/i],
        t: [/^(levantar|bajar) (la )?mano$/i, /^(raise|lower) hand$/i],
        via: 'react',
      },
    ],
    ['LEAVE', { a: [/^(salir|leave)$/i], confirm: [/^(salir de la reuni[oó]n|leave meeting)$/i], must: true }],
    [
      'END_FOR_ALL',
      {
        a: [/^(salir|leave)$/i],
        confirm: [/^(end meeting for all|finalizar (la )?reuni[oó]n para todos)$/i],
        must: true,
        host: true,
      },
    ],
    ['ADMIT', { t: [/^(admit|admitir)$/i] }],
    ['SWITCH_CAMERA', { a: [/^(switch camera|cambiar (de )?c[aá]mara)$/i] }],
  ]),
};

const MEET: ControlMap = {
  // Its bar has no stable names and is found by its buttons.
  bar: [],
  captions: '[role="region"]:is([aria-label="Captions"], [aria-label="Subtítulos"])',
  openers: new Map<string, ControlRule>([
    ['more', { a: [/^(m[aá]s opciones|more options)$/i] }],
    ['react', { a: [/^(enviar una reacci[oó]n|send a reaction)$/i] }],
  ]),
  controls: new Map<string, ControlRule>([
    [
      'MUTE',
      {
        a: [/^(desactivar|activar) (el )?micr[oó]fono/i, /^turn (off|on) microphone/i],
        q: 'button[data-is-muted][aria-label*="icr"]',
      },
    ],
    [
      'VIDEO',
      {
        a: [/^(desactivar|activar) (la )?c[aá]mara/i, /^turn (off|on) camera/i],
        q: 'button[data-is-muted]:is([aria-label*="mar"], [aria-label*="camera"])',
      },
    ],
    [
      'CHAT',
      {
        a: [/^(chatear con todos|chat with everyone|mensajes en la llamada|in-call messages)$/i],
        // On a narrow screen this and the next sit in the menu.
        t: [/^(mensajes en la llamada|in-call messages|chat)$/i],
        via: 'more',
      },
    ],
    [
      'PARTICIPANTS',
      {
        a: [/^(mostrar a todos|show everyone|personas|people)$/i],
        t: [/^(personas|people)$/i],
        via: 'more',
      },
    ],
    ['CAPTIONS', { a: [/^(activar|desactivar) (los )?subt[ií]tulos/i, /^turn (on|off) captions/i] }],
    ['REACTIONS', { a: [/^(enviar una reacci[oó]n|send a reaction)$/i] }],
    ['RAISE_HAND', { a: [/^(levantar|bajar) (la )?mano/i, /^(raise|lower) hand/i] }],
    ['LAYOUT', { t: [/^(cambiar (el )?dise[ñn]o|change layout)$/i], via: 'more' }],
    [
      'LEAVE',
      {
        a: [/^(salir de la llamada|leave call)$/i],
        // Asked of a host only.
        confirm: [/^((solo|s[oó]lo|simplemente) )?(salir de|abandonar) la llamada$/i, /^just leave the call$/i],
        // A page without it reads as a call that has ended.
        covered: true,
      },
    ],
    [
      'END_FOR_ALL',
      {
        a: [/^(salir de la llamada|leave call)$/i],
        confirm: [/^(finalizar la llamada para todos|end the call for everyone)$/i],
        must: true,
        host: true,
      },
    ],
    ['ADMIT', { t: [/^(admit|admitir)$/i] }],
  ]),
};

export const isMeet = /(^|\.)meet\.google\.com$/.test(location.hostname);

export const MAP: ControlMap = isMeet ? MEET : ZOOM;

const JOIN_WORDS =
  /^(join|unirse|unirme|entrar|join now|unirse ahora|unirme ahora|pedir unirse|ask to join|solicitar unirse)$/i;
export const JOIN_BUTTON: ControlRule = { t: [JOIN_WORDS] };

/** The name of an icon can stand before and after the words, as part of the button's text. */
const GUEST_WORDS =
  /^([a-z]+_[a-z_]+)?\s*(continuar como invitad[oa]|continue as (a )?guest|continuar como convidad[oa]|continuer en tant qu.invit[ée]e?|als gast fortfahren|continua come ospite)\s*([a-z]+_[a-z_]+)?$/i;
export const GUEST_BUTTON: ControlRule = { t: [GUEST_WORDS] };

export const HOST_BUTTON: ControlRule = {
  a: [/^(security|seguridad|host controls|controles del anfitri[oó]n)$/i],
};
