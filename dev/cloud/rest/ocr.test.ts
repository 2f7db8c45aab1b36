/*
 * Sends pictures through the real client to the running cloud and its text recognition, so that
 * the whole way is tried: one picture must come back as its exact text, the other as an error with
 * status and code.
 */
import { createOcrApi } from '@quenvarlis/api-client';
import { expect, test } from 'vitest';
import { signedInClient } from '../../testing/cloud-client';

/** Shows "Año 2027". */
const PICTURE = `
iVBORw0KGgoAAAANSUhEUgAAAKAAAAA8AQAAAADJEIy4AAAA90lEQVR42u3SMW7DMAwFUBkePPoIPkT36krJ5iGA0Cmjj5CzFCmi
0VdwIKBexXrhQIilRDeF24xdCkST9IAvioQM31nmgX+PuNzB+PQLI380sks11/yCpltxHvIdFVXJfOHkSiZOuKPeseK7IiBSTzZZ
RXtpqOWF9tQnm1zBi32rY81MeyFLiqN9DdfrDfVJQ3eGAFIechgVTycPM+a+chgUu8GDFwRB5GWLZ0HgsOKoeBQMKybTKLZS6Mjz
BiWbbMu+ILlQUAqnZ/sDkYEOjseCcvD58cAyEGnlG6VNYNrhBmUgkzlU0VhFiXmQ0U3G1Td8fO9/iZ8XbFy1/mr7JQAAAABJRU5E
rkJggg==`;

test('the text in a picture is really read, and what is no picture is refused', async () => {
  const { client } = await signedInClient();
  const { screen } = createOcrApi(client);
  await expect(screen({ image_base64: PICTURE })).resolves.toEqual({ text: 'Año 2027', engine: 'tesseract' });
  // This is valid base64 text, so it passes the check for a missing image and is refused only when
  // the recognition fails.
  await expect(screen({ image_base64: 'AAAA' })).rejects.toMatchObject({ status: 422, code: 'UNREADABLE_IMAGE' });
});
