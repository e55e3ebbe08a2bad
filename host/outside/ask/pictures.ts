import { commonsPictureFor, pictureKind } from '@/common/media'
import { outsideOnly, placeOf, readBytes, send } from '@/host/ground/http'

const WITHIN_MS = 30_000
const MOST_BYTES = 30 * 1024 ** 2
/** What the models' server can decode. */
const READABLE = new Set(['png', 'jpeg', 'webp'])

async function bytesOf(address: string): Promise<Buffer> {
  if (address.startsWith('data:')) {
    return Buffer.from(address.slice(address.indexOf(',') + 1), 'base64')
  }
  const wanted = commonsPictureFor(address) ?? address
  const url = placeOf(wanted)
  // A server that is set in place of a service may be one of this machine.
  const limits = url === wanted ? outsideOnly(url) : {}
  const answer = await send({ url, within: WITHIN_MS, ...limits })
  const bytes = await readBytes(answer, MOST_BYTES)
  if (!answer.isOk) throw new Error(`HTTP ${answer.status}`)
  return bytes
}

/** A picture as the model gets it; null when it can't be loaded or read. */
export async function pictureForModel(address: string): Promise<string | null> {
  const bytes = await bytesOf(address).catch(() => null)
  return bytes && READABLE.has(pictureKind(bytes)) ? bytes.toString('base64') : null
}
