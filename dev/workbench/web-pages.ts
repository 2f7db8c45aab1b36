/** What the pretended host finds out about a page of the web that a link leads to. */
import type { RecordingHost } from '../host/recording-host';

export function answerForWebPages({ answers }: RecordingHost): void {
  answers.set('fetchLinkPreview', (url: string) => {
    const { hostname } = new URL(url);
    return {
      url,
      title: `A page of ${hostname}`,
      description: 'What the page says about itself.',
      siteName: hostname,
      image: `/media?u=${encodeURIComponent(url)}`,
    };
  });
}
