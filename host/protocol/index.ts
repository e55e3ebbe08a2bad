import type { Shell } from '@/platform/shell'
import { createDrawings } from './drawings'
import { type MediaOptions, respond } from './respond'

/** The schemes under which pages address local files. */
const SCHEMES = ['local-media', 'local-file'] as const

/** From here on, the windows can play, show and fetch local files. */
export function registerLocalMedia(
  shell: Pick<Shell, 'handleScheme' | 'openRenderWindow'>,
  options: Omit<MediaOptions, 'draw'>,
) {
  const draw = createDrawings(shell)
  for (const scheme of SCHEMES)
    shell.handleScheme(scheme, (request) => respond(request, { ...options, draw }))
}
