/** Where the backend is; undefined in a build without one, which then keeps everything on this device. */
export function backendDeploymentUrl(): string | undefined {
  return import.meta.env.VITE_BACKEND_URL || import.meta.env.VITE_CONVEX_URL || undefined;
}
