/*
 * Turns a wanted download path into an absolute one with forward slashes and accepts it when it
 * lies below the project's assets folder.
 */
import path from 'node:path'

/** Where a download may be written: anywhere below the `assets` folder of a project. */
export function resolveAssetDest(
  wanted: string,
  namedProject?: string | null,
  openProject?: string | null,
  platform: NodeJS.Platform = process.platform,
): { target: string; error?: undefined } | { error: string; outside?: string } {
  const root = typeof namedProject === 'string' && namedProject.trim() ? namedProject : openProject
  if (!root) return { error: 'No project is open' }
  const paths = platform === 'win32' ? path.win32 : path.posix
  const forward = (text: string) => text.replaceAll('\\', '/')
  const compared = (text: string) => (platform === 'win32' ? text.toLowerCase() : text)

  const target = forward(paths.resolve(String(wanted ?? '')))
  // The closing slash keeps `/p/assets` itself and neighbours such as `/p/assets_old/a.mp4` out.
  // `/p/assets/../project.json` has become `/p/project.json` by now and fails too.
  const allowed = `${forward(paths.join(paths.resolve(root), 'assets'))}/`
  if (!compared(target).startsWith(compared(allowed)))
    return { error: 'Destination must be inside the project assets folder', outside: target }
  return { target }
}
