/** Puts commands that stay quick in long notes in the place of the framework's, for keys and menus. */
import { commandsCtx, CommandsReady } from '@milkdown/kit/core';
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
import {
  emphasisSchema,
  inlineCodeSchema,
  strongSchema,
  toggleEmphasisCommand,
  toggleInlineCodeCommand,
  toggleStrongCommand,
} from '@milkdown/kit/preset/commonmark';
import { strikethroughSchema, toggleStrikethroughCommand } from '@milkdown/kit/preset/gfm';
import { toggleFormat } from '../../document/add-format';

export const formatCommandsPlugin: MilkdownPlugin = (ctx) => async () => {
  await ctx.wait(CommandsReady);
  const commands = ctx.get(commandsCtx);
  commands.create(toggleStrongCommand.key, () => toggleFormat(strongSchema.type(ctx)));
  commands.create(toggleEmphasisCommand.key, () => toggleFormat(emphasisSchema.type(ctx)));
  commands.create(toggleStrikethroughCommand.key, () => toggleFormat(strikethroughSchema.type(ctx)));
  // Of selected words code takes the other formats away. At a caret the framework's command does nothing.
  const toggleCode = commands.get(toggleInlineCodeCommand.key);
  commands.create(toggleInlineCodeCommand.key, () => (state, dispatch, view) => {
    const toggle = state.selection.empty ? toggleFormat(inlineCodeSchema.type(ctx)) : toggleCode();
    return toggle(state, dispatch, view);
  });
};
