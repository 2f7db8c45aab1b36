/**
 * Every plugin of the note editor, in its one order: earlier plugins see keys and pastes first, and transforms of the
 * Markdown run as they stand here. This module alone knows them all. A comment keeps the place of what isn't built yet.
 */
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
import { clipboard } from '@milkdown/kit/plugin/clipboard';
import { cursor } from '@milkdown/kit/plugin/cursor';
import { history } from '@milkdown/kit/plugin/history';
import {
  commonmark,
  hardbreakClearMarkPlugin,
  syncHeadingIdPlugin,
  syncListOrderPlugin,
} from '@milkdown/kit/preset/commonmark';
import { gfm, keepTableAlignPlugin } from '@milkdown/kit/preset/gfm';
import type { Plugin } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { markRunPass } from './markdown/mark-runs';
import { sourceMarkdownPlugin } from './markdown/source-markdown-plugin';
import { alignedHeadingSchema, alignedParagraphSchema, blockAlignTransform } from './schema/blockLayout';
import { noteDocumentSchema } from './schema/noteDocument';

/** What a plugin needs of the one editor that it serves. */
export interface PluginListOptions {
  /** Hears what changed, to tell the host about it. */
  readonly changeEmitter?: Plugin;
  /** Hands every edit to the host before it applies. No filter stands behind it. */
  readonly journalFilter?: Plugin;
}

export function notePlugins({ changeEmitter, journalFilter }: PluginListOptions): MilkdownPlugin[] {
  return [
    without(commonmark, hardbreakClearMarkPlugin, syncHeadingIdPlugin, syncListOrderPlugin),
    noteDocumentSchema,
    without(gfm, keepTableAlignPlugin),
    markRunPass,
    sourceMarkdownPlugin,
    blockAlignTransform,
    alignedParagraphSchema,
    alignedHeadingSchema,
    history,
    ownPlugin(changeEmitter),
    clipboard,
    cursor,
    ownPlugin(journalFilter),
  ].flat();
}

function ownPlugin(plugin: Plugin | undefined): MilkdownPlugin[] {
  return plugin ? [$prose(() => plugin)] : [];
}

function without(preset: readonly MilkdownPlugin[], ...left: readonly MilkdownPlugin[]): MilkdownPlugin[] {
  return preset.filter((plugin) => !left.includes(plugin));
}
