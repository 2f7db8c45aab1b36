import { expect, test } from 'vitest';
import { fileIdentity } from './file-identity';
import { fileForLocalSource } from './local-media';
import { findTranscribedFile, readTranscribedFiles, rememberTranscribedFile } from './transcribed-files';

const fileOf = (name: string, size: number, at = 0) => {
  const bytes = new Uint8Array(size);
  bytes[at] = 1;
  return new File([bytes], name);
};

test('a file is known again by what is in it, under any name', async () => {
  const size = 1_000_000;
  const place = { entityType: 'note', entityId: 'n' } as const;
  const heard = {
    speakers: true,
    segments: [
      { text: 'Hi', speaker: 'a' },
      { text: 'Ho', speaker: 'b' },
    ],
  };
  const talk = await fileIdentity(fileOf('Talk.wav', size));
  for (let times = 0; times < 3; times += 1) rememberTranscribedFile(talk, place, heard);
  rememberTranscribedFile({ name: 'Old.wav', size: 5 }, place, { speakers: false, segments: [] });
  expect(readTranscribedFiles()).toMatchObject([{ times: 3, voices: 2 }, { times: 1 }]);

  expect(findTranscribedFile(await fileIdentity(fileOf('Copy.wav', size)))).toMatchObject({ name: 'Talk.wav' });
  expect(findTranscribedFile(await fileIdentity(fileOf('Talk.wav', size, size - 1)))).toBeUndefined();
  // What only stands for a file has no samples, and goes by name and size.
  const stand = await fileIdentity(fileForLocalSource({ id: 's', name: 'Old.wav', size: 5, lastModified: 0 }));
  expect(stand).toEqual({ name: 'Old.wav', size: 5 });
  expect(findTranscribedFile(stand)).toMatchObject({ name: 'Old.wav' });
});
