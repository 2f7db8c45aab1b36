/** The token that the person's own backend on this machine accepts; it never reaches a log. */
export const LOCAL_BACKEND_AUTH_TOKEN: string | undefined = import.meta.env.VITE_LOCAL_BACKEND_TOKEN || undefined;
