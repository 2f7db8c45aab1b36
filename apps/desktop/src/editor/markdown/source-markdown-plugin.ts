/**
 * Puts the note's own parser and serializer into the editor, in place of the framework's. The editor's start waits for
 * it, so the first document is parsed with its source recorded.
 */
import {
  editorStateTimerCtx,
  editorViewCtx,
  EditorViewReady,
  parserCtx,
  ParserReady,
  remarkCtx,
  schemaCtx,
  serializerCtx,
  SerializerReady,
} from '@milkdown/kit/core';
import { createTimer, type MilkdownPlugin } from '@milkdown/kit/ctx';
import type { Node } from '@milkdown/kit/prose/model';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { plainFileCtx } from './note-markdown';
import { createNoteSerializer } from './note-serializer';
import { createSourcePreservingSerializer } from './preserving-serializer';
import { createSerializationCache } from './serialization-cache';
import { createSourceRecordingParser } from './source-parser';
import { rememberLastSourceRecord } from './source-record';

/** From then on the editor's parser is the note's own. */
export const SourceMarkdownReady = createTimer('QvSourceMarkdownReady');

export const sourceMarkdownPlugin: MilkdownPlugin = (ctx) => {
  ctx.inject(plainFileCtx).record(SourceMarkdownReady);
  ctx.update(editorStateTimerCtx, (timers) => [...timers, SourceMarkdownReady]);
  let live: (() => Node) | null = null;

  return async () => {
    await Promise.all([ctx.wait(ParserReady), ctx.wait(SerializerReady)]);
    const [schema, remark] = [ctx.get(schemaCtx), ctx.get(remarkCtx)];
    const parse = createSourceRecordingParser(schema, remark);
    const preserve = createSourcePreservingSerializer(
      (markdown) => parse(markdown, false),
      (failure) => logErrorOnly('editor.sourceMarkdown', failure),
    );
    ctx.set(parserCtx, parse);
    ctx.set(
      serializerCtx,
      createSerializationCache(createNoteSerializer(schema, remark), () => live?.() ?? null, preserve),
    );
    ctx.done(SourceMarkdownReady);

    void ctx.wait(EditorViewReady).then(() => {
      const view = ctx.get(editorViewCtx);
      live = () => view.state.doc;
      rememberLastSourceRecord(view.state.doc);
    });
    return () => void ctx.clearTimer(SourceMarkdownReady);
  };
};
