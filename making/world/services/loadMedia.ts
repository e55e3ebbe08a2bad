import { withPatience } from '@/common/async'
import { isMessage } from '@/common/media'

interface Refused {
  ok: false
  status: number | string
}
/** A finished file of another server, or the status with which it was refused. */
type LoadedMedia = { ok: true; blob: Blob } | Refused

/** What a service has made was paid for: a line that breaks gets further chances. */
const AGAIN_AFTER_MS = [1000, 4000]

function refused(error: string): Refused {
  const status = /HTTP (\d+)/.exec(error)?.[1]
  return { ok: false, status: status ? Number(status) : error }
}

const patiently = <Loaded extends { ok: true }>(load: () => Promise<Loaded | Refused>) =>
  withPatience(load, {
    pauses: AGAIN_AFTER_MS,
    isBusy: (loaded) => !loaded.ok && (loaded.status === 429 || !(Number(loaded.status) < 500)),
  })

/** Loads a file through the host: most servers let no page read theirs. */
export async function loadMedia(address: string): Promise<LoadedMedia> {
  const download = /^https?:/.test(address) ? globalThis.desktopApi?.download : undefined
  if (!download) {
    const answer = await fetch(address)
    return answer.ok ? { ok: true, blob: await answer.blob() } : { ok: false, status: answer.status }
  }
  return patiently(async () => {
    const answer = await download.url(address)
    if (!answer.success) return refused(answer.error)
    const bytes = new Uint8Array(answer.data)
    if (isMessage(bytes)) return refused('no media')
    return { ok: true, blob: new Blob([bytes], { type: answer.contentType }) }
  })
}

/** Has the host load a file into a project: of any size, since it doesn't come through the page. */
export const loadIntoProject = (projectPath: string, address: string, path: string) =>
  patiently(async () => {
    const answer = await globalThis.desktopApi!.download.urlToFile(address, path, projectPath)
    return answer.success ? { ok: true, path: answer.path } : refused(answer.error)
  })
