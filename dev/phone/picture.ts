/** Stands in for a picture from the web: drawn from its address, so it needs no network and is always the same. */
import { createHash } from 'node:crypto';

export function drawPicture({ href, hostname, pathname }: URL): string {
  const [hue = 0, turn = 0, x = 0, y = 0, size = 0] = createHash('sha256').update(href).digest();
  const colour = (degrees: number, light: number) => `hsl(${Math.round(degrees * 1.4)} 45% ${light}%)`;
  const name = pathname.slice(pathname.lastIndexOf('/') + 1);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="600" viewBox="0 0 960 600">
  <rect width="960" height="600" fill="${colour(hue, 80)}"/>
  <circle cx="${x * 3.75}" cy="${y * 2}" r="${90 + size / 2}" fill="${colour(turn, 66)}"/>
  <path d="M0 ${330 + y / 2} 330 ${250 + x / 2} 620 ${420 + size / 4} 960 ${300 + turn / 2}V600H0Z" fill="${colour(hue, 45)}"/>
  <g fill="#fff" font-family="system-ui, sans-serif">
    <text x="40" y="535" font-size="36">${escape(name)}</text>
    <text x="40" y="570" font-size="22">${escape(hostname)}</text>
  </g>
</svg>`;
}

const escape = (text: string): string => text.replace(/[<>&]/g, (sign) => `&#${sign.charCodeAt(0)};`);
