import { expect, test } from 'vitest';
import { resolveApiBaseUrls } from './api-routing';

const CLOUD = 'https://api.example.org';
const ACCOUNTS = 'https://accounts.example.org';
const HERE = 'http://127.0.0.1:8000';

test.each([
  ['the cloud', { api: ` ${CLOUD}/ `, accountApi: ACCOUNTS }, [CLOUD, CLOUD, false]],
  ['features on this machine', { api: HERE, accountApi: `${ACCOUNTS}/` }, [HERE, ACCOUNTS, true]],
  ['features here without an address for accounts', { api: HERE }, [HERE, '', true]],
  ['accounts that would be on this machine, too', { api: HERE, accountApi: 'http://localhost' }, [HERE, '', true]],
  [
    'a host that only begins like this machine',
    { api: 'http://localhost.example.org' },
    ['http://localhost.example.org', 'http://localhost.example.org', false],
  ],
  ['a backend of one’s own', { api: CLOUD, localBackend: `${HERE}/` }, [HERE, HERE, false]],
  ['no address at all', {}, ['', '', false]],
])('routes to %s', (_, settings, expected) => {
  expect(Object.values(resolveApiBaseUrls(settings))).toEqual(expected);
});
