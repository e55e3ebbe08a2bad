import { sleep } from '@/common/basics'

/** A finished file of another server, or the status with which it was refused. */
export type LoadedMedia = { ok: true; blob: Blob } | { ok: false; status: number | string }

/** What a service has made was paid for: a line that breaks gets further chances. */
const AGAIN_AFTER_MS = [1000, 4000]

const isWeb = (address: string) => /^https?:/.test(address)
const isRefusal = (status: number | string) => typeof status === 'number' && status < 500

/** Loads a file through the host: most servers let no page read theirs. */
export async function loadMedia(address: string): Promise<LoadedMedia> {
  const download = isWeb(address) ? globalThis.desktopApi?.download : undefined
  if (!download) {
    const answer = await fetch(address)
    return answer.ok ? { ok: true, blob: await answer.blob() } : { ok: false, status: answer.status }
  }
  const load = async (): Promise<LoadedMedia> => {
    const answer = await download.url(address)
    if (answer.success)
      return { ok: true, blob: new Blob([new Uint8Array(answer.data)], { type: answer.contentType }) }
    const status = /HTTP (\d+)/.exec(answer.error)?.[1]
    return { ok: false, status: status ? Number(status) : answer.error }
  }
  for (const pause of AGAIN_AFTER_MS) {
    const loaded = await load()
    if (loaded.ok || isRefusal(loaded.status)) return loaded
    await sleep(pause)
  }
  return load()
}
