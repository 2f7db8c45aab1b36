/**
 * Flow continuity runs inside the desktop app and has no catalogued action yet. Each that comes spreads
 * `flowContinuity` and pages with the shapes below, so none can be run through the catalog.
 */
import type { Action } from '../action';
import { DESKTOP_SURFACES, PAGE_FIELDS } from '../define';
import { integer, nullable, object, text } from '../json-schema';

export const flowContinuity = {
  surfaces: DESKTOP_SURFACES,
  handlerBackend: 'none',
  authNotes:
    'Implemented in the desktop with the authenticated active data owner. MCP/CLI dispatcher and transport authorization tests are pending. Actor identity must come from authentication, never user input.',
} as const;

export const continuityPageInput = object(
  { cursor: nullable(text()), numItems: integer({ minimum: 1, maximum: 25 }) },
  ['cursor', 'numItems'],
);

export const continuityPageFields = PAGE_FIELDS;

export const flowContinuityActions: readonly Action<never>[] = [];
