/** A draft idea or problem report. Saving one sends nothing: the person reviews it in their account and sends it. */
import { action } from '../action';
import { object, oneOfWords, text } from '../json-schema';

export const feedbackActions = [
  action('feedback.save_draft', 'quenvarlis_save_feedback_draft', function () {
    // Marked reversible because saving only stores a draft; the sending is left to the person, who
    // opens it through review_url. The account holds one draft, so a second save replaces an
    // unopened first one instead of adding to it, which fits the idempotent flag. The surfaces are
    // mcp and cli, not the in-app assistant. Both fields are required, and the text holds from 1
    // to 4000 characters.
    return {
      title: 'Guardar un borrador de idea o reporte',
      description:
        "Save a draft idea or problem report for the Quenvarlis team in the user's account, when the user wants something that Quenvarlis does not do or has a problem that you cannot solve. Nothing is sent: the result carries a review_url that opens the draft in the user's Quenvarlis account, where the user can change it and send it. The account keeps one draft, so saving again replaces a draft that the user has not opened yet.",
      domain: 'feedback',
      verb: 'save_draft',
      scope: 'profile.write',
      risk: 'reversible',
      idempotent: true,
      surfaces: ['mcp', 'cli'],
      result: 'entity',
      handlerBackend: 'backend',
      inputSchema: object(
        {
          kind: oneOfWords(
            ['idea', 'report'],
            'idea for something the user wants Quenvarlis to do, report for something that failed or works wrong.',
          ),
          text: text(
            1,
            4000,
            "The draft in the user's language, written as the user would tell the Quenvarlis team what they want or what happened. Plain text.",
          ),
        },
        ['kind', 'text'],
      ),
      authNotes: 'The draft lives in the account, like the profile, so it uses profile.write.',
    };
  }),
];
