/** The custom fields of a card that are to be seen, and the others on demand. */
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { reportError } from '@/foundation/failures/report-error';
import { currentUiLocale } from '@/foundation/i18n/translate';
import { Button } from '@/ui/Button';
import {
  NO_PROPERTIES,
  updateCardField,
  watchCardProperties,
  withFlowFields,
  withUnsentValues,
} from '@/workspace/crm/card-properties';
import type { CrmFlow } from '@/workspace/crm/flow-records';
import { fieldText } from '@/workspace/crm/own-fields';
import { onUnsentEdits, unsentEdits } from '@/workspace/entities/drafts/unsent-edits';
import { visibleEntityProperties } from '@/workspace/entities/visible-properties';
import { Field } from '../../Field';

const onCardEdits = (listener: () => void) => onUnsentEdits('lead', listener);

export function CardFields({ cardId, flow }: { readonly cardId: string; readonly flow: CrmFlow }) {
  const [stored, setStored] = useState(NO_PROPERTIES);
  const [showHidden, setShowHidden] = useState(false);
  useEffect(
    () => watchCardProperties(cardId, setStored, (failure) => reportError('workbench.cardFields', failure)),
    [cardId],
  );
  const edits = useSyncExternalStore(onCardEdits, () => unsentEdits('lead').get(cardId));
  const properties = useMemo(() => withUnsentValues(withFlowFields(stored, flow), edits), [stored, flow, edits]);
  const all = visibleEntityProperties(properties, { showHidden: true }).fields;
  const { fields } = visibleEntityProperties(properties, { showHidden, showPinned: true });
  return (
    <>
      {fields.map(({ definition, value }) => (
        <Field
          key={definition.key}
          label={definition.label}
          value={fieldText(definition, value?.value, currentUiLocale())}
          onSave={(text) => {
            const cloud = stored.values.find(({ fieldId }) => fieldId === definition.id)?.value ?? null;
            return updateCardField(cardId, definition, text, { cloud, known: value?.value ?? null });
          }}
        />
      ))}
      {(showHidden || fields.length < all.length) && (
        <Button size="sm" variant="ghost" aria-pressed={showHidden} onClick={() => setShowHidden(!showHidden)}>
          All fields
        </Button>
      )}
    </>
  );
}
