/** The code with which a person invites others, and the one they were invited with. */
import { action } from '../action';
import { DESKTOP_WEB_SURFACES } from '../define';
import { number, object, text } from '../json-schema';

/**
 * Leaves out scope and risk because the three actions differ there: get reads, ensure_code is
 * reversible and claim is consequential. A new action that spreads this has to supply both.
 */
const account = {
  domain: 'referrals',
  result: 'entity',
  surfaces: DESKTOP_WEB_SURFACES,
  handlerBackend: 'web',
  authNotes: 'Desktop/web application backend only.',
} as const;

export const referralActions = [
  action('referrals.get', 'quenvarlis_get_referrals', function () {
    // The authNotes below replaces the shared one because it comes after the spread; the longer
    // text must repeat the shared sentence to keep it.
    return {
      ...account,
      title: 'Consultar referidos',
      description: "Get the user's referral state and code metadata.",
      verb: 'get',
      scope: 'referrals.read',
      risk: 'read',
      inputSchema: object({}),
      authNotes: 'Desktop/web application backend only. Not a public connector-core handler.',
    };
  }),
  action('referrals.ensure_code', 'quenvarlis_ensure_referral_code', function () {
    // Needs the write scope although it returns a code, because it may create one first. With a
    // code already there, the description promises just its return.
    return {
      ...account,
      title: 'Asegurar código de referido',
      description: "Create the user's referral code if missing and return it.",
      verb: 'ensure_code',
      scope: 'referrals.write',
      risk: 'reversible',
      inputSchema: object({}),
    };
  }),
  action('referrals.claim', 'quenvarlis_claim_referral', function () {
    // The click time is in milliseconds, as in the example's 1_767_225_600_000. The same moment in
    // seconds, 1_767_225_600, would also pass, since the number has no bounds, so the unit rests
    // on the description.
    return {
      ...account,
      title: 'Canjear código de referido',
      description: 'Claim a referral code for the authenticated user.',
      verb: 'claim',
      scope: 'referrals.write',
      risk: 'consequential',
      inputSchema: object(
        { code: text(1, 64), clickedAt: number({}, 'Unix ms timestamp when the referral link was clicked.') },
        ['code', 'clickedAt'],
      ),
      examples: [
        {
          title: 'Claim a referral code with click time',
          input: { code: 'ANA-7K2M', clickedAt: 1_767_225_600_000, request_id: 'referral-claim-1' },
        },
      ],
    };
  }),
];
