import type { Shell } from '@/platform/shell'
import { type MediaOptions, respond } from './respond'

/** The schemes under which pages address local files. */
const SCHEMES = ['local-media', 'local-file'] as const

/** From here on, the windows can play, show and fetch local files. */
export function registerLocalMedia(registry: Pick<Shell, 'handleScheme'>, options: MediaOptions) {
  for (const scheme of SCHEMES) registry.handleScheme(scheme, (request) => respond(request, options))
}
