/**
 * What becomes of a note's own features in a file of another format: links between notes, embedded media, blocks that run
 * something. Where a format doesn't know one, the person chooses.
 */

/** A programmatic action is a block that runs something in the app, such as a speaker turn. */
export type PortableFeatureName = 'wikilink' | 'embed' | 'programmatic-action' | 'imported-resource' | 'imported-style';

type CompatibleForm = 'wikilink' | 'hyperlink' | 'text' | 'embedded-media' | 'attachment-link' | 'flattened-content';

/** Keeps the form of this app, converts it, or gives up. */
type PortableChoice = 'quenvarlis' | 'compatible' | 'cancel';

export interface PortableFeature {
  /** The format keeps the feature as it is. */
  readonly native: boolean;
  /** What becomes of it in a form that other programs understand. */
  readonly compatibleAs: CompatibleForm;
  /** What the person may choose, in this order. */
  readonly choices: readonly PortableChoice[];
}

export type PortableFeatures = Readonly<Record<PortableFeatureName, PortableFeature>>;

const native = (compatibleAs: CompatibleForm): PortableFeature => ({
  native: true,
  compatibleAs,
  choices: ['compatible', 'cancel'],
});
const foreign = (compatibleAs: CompatibleForm): PortableFeature => ({
  native: false,
  compatibleAs,
  choices: ['quenvarlis', 'compatible', 'cancel'],
});

export const NATIVE_PORTABLE_FEATURES: PortableFeatures = {
  wikilink: native('wikilink'),
  embed: native('embedded-media'),
  'programmatic-action': native('flattened-content'),
  'imported-resource': native('embedded-media'),
  'imported-style': native('flattened-content'),
};

interface PortableFeatureOptions {
  readonly wikilink?: CompatibleForm;
  readonly embed?: CompatibleForm;
  readonly importedResource?: boolean;
  readonly importedStyle?: boolean;
}

/** For a format that knows nothing of this app. What came out of a file like it can go back unless an option says no. */
export function portableFeatures({
  wikilink = 'hyperlink',
  embed = 'embedded-media',
  importedResource = true,
  importedStyle = true,
}: PortableFeatureOptions = {}): PortableFeatures {
  return {
    wikilink: foreign(wikilink),
    embed: foreign(embed),
    'programmatic-action': foreign('flattened-content'),
    'imported-resource': (importedResource ? native : foreign)('embedded-media'),
    'imported-style': (importedStyle ? native : foreign)('flattened-content'),
  };
}
