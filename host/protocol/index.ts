import { type MediaAnswer, type MediaOptions, type MediaRequest, respond } from './respond'

/** The schemes under which pages address local files. */
const SCHEMES = ['local-media', 'local-file'] as const

interface SchemeRegistry {
  handleScheme(scheme: string, answer: (request: MediaRequest) => Promise<MediaAnswer>): void
}

/** From here on, the windows can play, show and fetch local files. */
export function registerLocalMedia(registry: SchemeRegistry, options: MediaOptions) {
  for (const scheme of SCHEMES) registry.handleScheme(scheme, (request) => respond(request, options))
}
