/** The name and the picture of the account. */
import { action } from '../action';
import { nullable, object, text } from '../json-schema';

/**
 * Spread by the two actions that change the account; profile.get states its own read scope and
 * risk instead.
 */
const write = {
  domain: 'profile',
  scope: 'profile.write',
  risk: 'reversible',
  result: 'entity',
  handlerBackend: 'backend',
} as const;

export const profileActions = [
  action('profile.get', 'quenvarlis_get_profile', function () {
    return {
      title: 'Obtener perfil',
      description: "Get the authenticated user's profile.",
      domain: 'profile',
      verb: 'get',
      scope: 'profile.read',
      risk: 'read',
      result: 'entity',
      handlerBackend: 'backend',
      inputSchema: object({}),
    };
  }),
  action('profile.update', 'quenvarlis_update_profile', function () {
    // The minimum length of 1 means a name can be replaced but not blanked through this action.
    return {
      ...write,
      title: 'Actualizar perfil',
      description: "Update the authenticated user's display name.",
      verb: 'update',
      inputSchema: object({ name: text(1, 100) }, ['name']),
    };
  }),
  action('profile.set_avatar', 'quenvarlis_set_avatar', function () {
    // The avatar key must be present even when clearing, so { avatar: null } clears and {} is
    // rejected. The limit counts characters of the data URL, not bytes of the picture: base64
    // spends 4 characters on 3 bytes, so 200,000 characters hold a little under 150,000 bytes.
    return {
      ...write,
      title: 'Establecer avatar',
      description: 'Set or clear the user avatar as a small data-URL string (or null to clear).',
      verb: 'set_avatar',
      inputSchema: object({ avatar: nullable(text(0, 200_000), 'JPEG data-URL or null to clear.') }, ['avatar']),
    };
  }),
];
