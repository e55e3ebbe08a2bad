/*
 * Makes pictures and clips through Pollinations, where one request carries the whole order in its
 * address and its answer is the finished medium, so no job has to be polled. Both ways build a
 * path, ask for raw bytes, and then check the status, type and size of the answer before they hand
 * it on in memory. A clip may also start from a picture, which needs a web address first and, if
 * it is local, the user's consent to publish it. Pictures can be asked for without a key, clips
 * are not.
 */
import { hasKey } from '@/making/world/proxy'
import { apiBodyText } from '@/making/world/services'
import { uploadPublicly } from './publicUpload'
import { blobOf, bodyText, type CloudAnswer, cloudService, inMemory, type MediaResult } from './service'
import type { CloudVideoOptions, OnProgress } from './videoJob'

const PORTAL = 'enter.pollinations.ai'
const LEAST_BYTES = 1000
const TICK_MS = 5000

const pollinations = cloudService({
  service: 'pollinations',
  label: 'Pollinations',
  base: 'https://gen.pollinations.ai',
  noKey: `Pollinations erfordert einen API-Key. Bitte hinterlege einen Pollinations API-Key in den Einstellungen (${PORTAL}).`,
})

/**
 * Draws a whole number from 0 to 999,998 when no seed is given; 0 counts as not given.
 */
const drawnSeed = (seed?: number) => seed || Math.floor(Math.random() * 999_999)

/** The prompt is part of the address; another seed makes it another one. */
function pathFor(kind: 'image' | 'video', prompt: string, seed: number, values: Record<string, unknown>) {
  // The time in `nonce` makes a repeated order with equal prompt and seed a different address.
  // Values are written as they are, so callers fill in their defaults before: an undefined one
  // would appear as the word "undefined".
  const query = Object.entries({ ...values, nologo: true, nonce: Date.now() })
    .map(([name, value]) => `${name}=${value}`)
    .join('&')
  // Encoding keeps a slash or question mark of the prompt from ending the path segment. "a cat"
  // with seed 7 becomes "a%20cat%2C%20variation%207".
  return `/${kind}/${encodeURIComponent(`${prompt}, variation ${seed}`)}?${query}`
}

const ask = (path: string, isOpen = false): Promise<CloudAnswer<unknown>> =>
  pollinations.request(path, { responseType: 'arraybuffer', isOpen })

export interface PollinationsImageOptions {
  width?: number
  height?: number
  model?: string
  seed?: number
}

export async function generateImage(
  prompt: string,
  options: PollinationsImageOptions = {},
): Promise<MediaResult> {
  const model = options.model || 'flux'
  const seed = drawnSeed(options.seed)
  // An empty or zero size falls back to 1024 as well, not only a missing one.
  const size = { width: options.width || 1024, height: options.height || 1024 }
  const path = pathFor('image', prompt, seed, { ...size, seed, model })
  const isKeyed = hasKey('pollinations')
  console.log(`[Pollinations] Requesting image (model: ${model}, auth: ${isKeyed ? 'yes' : 'no'}):`, path)
  // Pictures of some models are free.
  const answer = await ask(path, !isKeyed)
  if (!answer.isOk) throw pollinations.fail(imageRefusal(model, answer), answer)
  const blob = blobOf(answer, '')
  // A good status alone does not prove a picture: the body can still be text, which is then quoted
  // in the error.
  if (!blob.type.includes('image')) {
    const text = apiBodyText(answer.body)
    throw pollinations.fail(`Pollinations returned non-image response (${blob.type}): ${text}`)
  }
  // An answer of 999 bytes is refused as empty, one of 1,000 bytes passes.
  if (blob.size < LEAST_BYTES)
    throw pollinations.fail(`Pollinations returned empty image (${blob.size} bytes)`)
  console.log('[Pollinations] Image received:', blob.size)
  return inMemory(blob)
}

function imageRefusal(model: string, { status, body }: CloudAnswer<unknown>): string {
  if (status === 401)
    return `Modell "${model}" erfordert einen API-Key. Bitte hinterlege einen Pollinations API-Key in den Einstellungen oder wähle "Flux Schnell" (kostenlos).`
  if (status === 402)
    return `Modell "${model}" erfordert einen kostenpflichtigen API-Key. Bitte hinterlege einen Pollinations API-Key in den Einstellungen oder wähle ein kostenloses Modell.`
  return `Pollinations error (${status}): ${apiBodyText(body)}`
}

function videoRefusal(model: string, { status, body }: CloudAnswer<unknown>): string {
  if (status === 401)
    return `Pollinations erfordert einen API-Key. Bitte hinterlege einen Pollinations API-Key in den Einstellungen (${PORTAL}).`
  if (status === 402)
    return `Modell "${model}" erfordert Pollen-Guthaben. Bitte lade Guthaben auf (${PORTAL}).`
  return `Pollinations video error (${status}): ${typeof body === 'string' ? bodyText(body) : apiBodyText(body)}`
}

export interface PollinationsVideoOptions
  extends Pick<CloudVideoOptions, 'duration' | 'aspectRatio' | 'seed'> {
  model: string
  image?: string
  /** Asks the user whether the start frame may lie on a public host for this. */
  mayPublish?: () => boolean | Promise<boolean>
}

async function publicAddress(image: string, mayPublish: PollinationsVideoOptions['mayPublish']) {
  // Only a picture held in a data address needs publishing; any other address is passed on
  // unchanged.
  if (!image.startsWith('data:')) return image
  const picture = await (await fetch(image)).blob()
  // Without `mayPublish` nobody has agreed, so nothing is uploaded. That case, a refusal and a
  // failed upload all end in the same error below.
  const address = (await mayPublish?.()) ? await uploadPublicly(picture) : null
  if (address) return address
  throw pollinations.fail(
    'Referenzbild konnte nicht hochgeladen werden. Bitte versuche es mit einer Bild-URL statt einer lokalen Datei.',
  )
}

/** The service does not tell how far it is; the line moves on all the same. */
function startTicker(onProgress: OnProgress): () => void {
  let value = 20
  const timer = setInterval(() => {
    // Each tick covers 4 percent of what is left to 90, so the line slows down and stays below the
    // 92 that follows the answer: 20, then 22.8, then about 25.5.
    value += (90 - value) * 0.04
    onProgress(Math.round(value))
  }, TICK_MS)
  return () => clearInterval(timer)
}

/** Makes and loads a clip. */
export async function generateVideo(
  prompt: string,
  options: PollinationsVideoOptions,
  onProgress: OnProgress = () => {},
): Promise<MediaResult> {
  const { model } = options
  const seed = drawnSeed(options.seed)
  let path = pathFor('video', prompt, seed, {
    model,
    duration: options.duration || 5,
    aspectRatio: options.aspectRatio || '16:9',
    seed,
  })
  if (options.image) {
    onProgress(5)
    // The address is encoded because its own "&" or "?" would otherwise mix with the query of this
    // path.
    path += `&image=${encodeURIComponent(await publicAddress(options.image, options.mayPublish))}`
    onProgress(15)
  }
  console.log(`[Pollinations Video] model: ${model}, image: ${Boolean(options.image)}:`, path)
  const stopTicker = startTicker(onProgress)
  // The ticker stops on success and on failure alike. Otherwise it would go on reporting for ever,
  // and set the line back after 92.
  const answer = await ask(path).finally(stopTicker)
  onProgress(92)
  if (!answer.isOk) throw pollinations.fail(videoRefusal(model, answer), answer)
  const blob = blobOf(answer, 'video/mp4')
  if (blob.size < LEAST_BYTES)
    throw pollinations.fail(`Pollinations returned empty response (${blob.size} bytes)`)
  // Stands before the general type check, so that a model which draws pictures gets a message that
  // says so.
  if (blob.type.startsWith('image/'))
    throw pollinations.fail(
      `Modell "${model}" hat ein Bild statt Video zurückgegeben. Versuche ein anderes Modell.`,
    )
  if (!blob.type.startsWith('video/'))
    throw pollinations.fail(
      `Videogenerierung fehlgeschlagen: Unerwartete Antwort (${blob.type || 'unbekannt'}). Bitte versuche es erneut oder wähle ein anderes Modell.`,
    )
  onProgress(100)
  console.log('[Pollinations Video] Video received:', blob.size, blob.type)
  return inMemory(blob)
}

/** Free models need no key. */
export const isAvailable = () => true
