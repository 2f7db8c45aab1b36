import { expect, test } from 'vitest';
import { parseMeetingLink } from './meeting-links';

const CASES: readonly (readonly [link: string, found: string | undefined])[] = [
  ['https://zoom.us/j/12345678901?pwd=x', 'zoom call'],
  ['HTTPS://US02WEB.ZOOM.US./J/12345678901', 'zoom call'],
  ['zoom.us/j/1234567', 'zoom incomplete'],
  ['https://zoomgov.com/join?ConfNo=&CONFNO=1234567890', 'zoom call'],
  ['https://zoom.us/my/ana', 'zoom call'],
  ['https://zoom.us/rec/share/abc', 'zoom recording'],
  ['https://zoom.us/pricing', undefined],
  ['https://notzoom.us/j/12345678901', undefined],
  ['https://meet.google.com/abc-defg-hij', 'meet call'],
  ['https://meet.google.com/landing', 'meet incomplete'],
  ['https://g.co/meet/team', 'meet call'],
  ['https://teams.microsoft.com/l/meetup-join/19%3ameeting_x%40thread.v2/0?context=%7b%7d', 'teams call'],
  ['https://teams.live.com/meet/93412345', 'teams incomplete'],
  ['https://teams.live.com/meet/9341234567890?p=x', 'teams call'],
  ['https://teams.microsoft.com/v2/', 'teams incomplete'],
  ['https://teams.microsoft.com/l/channel/19%3Ax', 'teams call'],
  ['https://acme.sharepoint.com/:v:/s/team/Ex', 'teams stored'],
  ['https://acme.sharepoint.com/personal/ana/_layouts/15/Stream.aspx?id=x', 'teams stored'],
  ['https://acme.sharepoint.com/:w:/s/team/Ex', undefined],
  ['https://web.microsoftstream.com/video/1', 'teams stored'],
  ['https://acme.webex.com/acme/j.php?MTID=m1', 'webex call'],
  ['https://acme.webex.com/meet/ana', 'webex call'],
  ['https://acme.webex.com/acme/ldr.php?RCID=1', 'webex recording'],
  ['https://acme.webex.com/acme/lsr.php', undefined],
  ['https://acme.webex.com/webappng/sites/acme/recording/1/playback', 'webex recording'],
  ['https://eur01.safelinks.protection.outlook.com/?url=https%3A%2F%2Fzoom.us%2Fj%2F12345678901&data=x', 'zoom call'],
  ['https://eur01.safelinks.protection.outlook.com/?url=https%3A%2F%2F%2F', undefined],
  ['https://www.google.com/url?q=https://meet.google.com/abc-defg-hij&sa=D', 'meet call'],
  ['ftp://zoom.us/j/12345678901', undefined],
  ['the call at five', undefined],
  ['', undefined],
];

test.each(CASES)('%s', (link, found) => {
  const { app, kind } = parseMeetingLink(link) ?? {};
  expect(app && `${app} ${kind}`).toBe(found);
});
