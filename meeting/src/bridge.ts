/**
 * The page's end of the way to the app: `qvBridge` hands a record to the relay, which lives in the extension's world.
 * The detail must be a string, because objects don't pass from one world to the other.
 */
export interface PageBridge {
  postMessage(record: string): void;
}

declare global {
  interface Window {
    qvBridge?: PageBridge;
  }
}

window.qvBridge = {
  postMessage(record) {
    document.dispatchEvent(new CustomEvent('__qvMed', { detail: record }));
  },
};
