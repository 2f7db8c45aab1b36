/*
 * Checks how microphones are named in English and Spanish, which one "default" stands for, and
 * when a chosen one counts as missing. One table of labels yields both the devices and the names
 * expected of them, so the order of its rows matters. The devices are plain objects, and the
 * language is passed to `t` directly, so neither a browser nor a language setting is involved.
 */
import { expect, test } from 'vitest';
import { dictionaries } from '@/foundation/i18n/dictionaries';
import { t } from '@/foundation/i18n/translate';
import { RECORDING_TEXTS } from '@/recordings/recording-texts';
import { addDictionaryParts } from '@/foundation/i18n/dictionaries';
import { audioInputOptions, findDefaultMicDevice, isChosenInputMissing } from './audio-input-options';

// Runs while the module loads, so that the texts are there before a test asks `t` for them.
addDictionaryParts(RECORDING_TEXTS);

/**
 * An empty `groupId` counts as no group, so a default entry without one can't be matched by group.
 */
const input = (deviceId: string, label: string, groupId = ''): MediaDeviceInfo => ({
  deviceId,
  label,
  groupId,
  kind: 'audioinput',
  toJSON: () => undefined,
});

/**
 * A row's place gives its device id, from 1 to 10, which is why the unnamed last one reads
 * "Microphone 10". The two "USB Audio" rows must keep their order, as the second gets the number.
 * A bare "tunnel to" stays as it is, because the pattern wants a space behind it.
 */
const NAMES: readonly (readonly [label: string, english: string, spanish: string])[] = [
  ['Built-in Microphone', 'Built-in Microphone', 'Built-in Microphone'],
  ['alsa_input.usb-Studio_Mic-00.analog-stereo', 'Studio Mic (USB)', 'Studio Mic (USB)'],
  ['alsa_input.pci-0000_00_1f.3.analog-stereo', 'Microphone of this computer', 'Micrófono de este equipo'],
  ['bluez_input.00_11_22', 'Bluetooth microphone', 'Micrófono Bluetooth'],
  ['tunnel to tcp:[fe80::1]:80', 'Microphone of fe80::1', 'Micrófono de fe80::1'],
  ['tunnel to studio-pc', 'Microphone of another computer', 'Micrófono de otro equipo'],
  ['tunnel to', 'tunnel to', 'tunnel to'],
  ['USB Audio', 'USB Audio', 'USB Audio'],
  ['USB Audio', 'USB Audio 2', 'USB Audio 2'],
  ['', 'Microphone 10', 'Micrófono 10'],
];

test('microphones read as a person would name them, in both languages', () => {
  // The entry for calls gets its name because its label ends with that of the first row. The
  // pattern for prefixes knows just the English words and would leave "Comunicaciones - "
  // standing.
  const devices = [
    input('default', 'Default - Built-in Microphone'),
    // Chrome names it in the system's language.
    input('communications', 'Comunicaciones - Built-in Microphone'),
    ...NAMES.map(([label], index) => input(String(index + 1), label)),
  ];
  const namesIn = (language: string) =>
    audioInputOptions(devices, (key, params) => t(key, language, params)).map(({ label }) => label);
  expect(namesIn('en')).toEqual([
    'Default of this computer: Built-in Microphone',
    'For calls: Built-in Microphone',
    ...NAMES.map(([, english]) => english),
  ]);
  expect(namesIn('es')).toEqual([
    'Predeterminado del equipo: Built-in Microphone',
    'Para llamadas: Built-in Microphone',
    ...NAMES.map(([, , spanish]) => spanish),
  ]);
  // Compares how many texts each language has, so one that is missing on a single side shows up.
  expect(dictionaries.es.size).toBe(dictionaries.en.size);
});

test('the default is found by its name, else by its group, and is never guessed', () => {
  const devices = [input('default', 'Default - Headset', 'b'), input('1', 'Headset', 'a'), input('2', 'Desk', 'b')];
  // The one device of the same name wins, although the group "b" would point to device 2.
  expect(findDefaultMicDevice(devices)?.deviceId).toBe('1');
  // With two headsets the name can't decide, so the group does: 3 is in "b" like the default.
  expect(findDefaultMicDevice([...devices, input('3', 'Headset', 'b')])?.deviceId).toBe('3');
  // Neither headset is in group "b". The desk microphone is, but it has another name and is no
  // candidate.
  expect(findDefaultMicDevice([...devices, input('3', 'Headset', 'a')])).toBeUndefined();
  // "Default" alone names no device, so all real microphones are candidates, and the group leaves
  // 2.
  expect(findDefaultMicDevice([input('default', 'Default', 'b'), ...devices.slice(1)])?.deviceId).toBe('2');
  expect([isChosenInputMissing(devices, '1'), isChosenInputMissing(devices, '9')]).toEqual([false, true]);
  // Before the microphone is allowed
  expect([isChosenInputMissing([input('', '')], '9'), isChosenInputMissing([], '9')]).toEqual([false, true]);
});
