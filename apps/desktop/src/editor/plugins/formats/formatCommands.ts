/** Puts commands that stay quick in long notes in the place of the framework's, for keys and menus. */
import { commandsCtx, CommandsReady } from '@milkdown/kit/core';
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
import {
  emphasisSchema,
  strongSchema,
  toggleEmphasisCommand,
  toggleStrongCommand,
} from '@milkdown/kit/preset/commonmark';
import { strikethroughSchema, toggleStrikethroughCommand } from '@milkdown/kit/preset/gfm';
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { editorKeymapKey } from '@/foundation/shortcuts/bindings';
import { toggleFormat } from '../../document/add-format';
import { underlineSchema } from '../../schema/inlineHtml';

/**
 * Each command is created under the framework's own key, so whatever calls that key gets
 * `toggleFormat` instead. The mark type is looked up only when the command is asked for.
 */
export const formatCommandsPlugin: MilkdownPlugin = (ctx) => async () => {
  // The commands can be registered only once their manager is ready.
  await ctx.wait(CommandsReady);
  const commands = ctx.get(commandsCtx);
  commands.create(toggleStrongCommand.key, () => toggleFormat(strongSchema.type(ctx)));
  commands.create(toggleEmphasisCommand.key, () => toggleFormat(emphasisSchema.type(ctx)));
  commands.create(toggleStrikethroughCommand.key, () => toggleFormat(strikethroughSchema.type(ctx)));
};

/**
 * Underline has no framework command to replace here, so its key is bound directly. The binding is
 * read once, when the plugin is built: a later change of it would not reach this handler.
 */
export const underlineKeymap = $prose((ctx) => {
  const handleKeyDown = keydownHandler({
    [editorKeymapKey('editor.underline')]: toggleFormat(underlineSchema.type(ctx)),
  });
  return new Plugin({ key: new PluginKey('qv-underline-keymap'), props: { handleKeyDown } });
});
