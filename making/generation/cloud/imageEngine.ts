import { type ImageEngine, type ImageProvider, imageEngineById } from '@/common/generation'
import { aspectRatioById } from '@/common/geometry'
import { bytesOf, type Picture, pictureIn } from '@/common/media'
import { loadMedia } from '@/making/world/services'
import type { LocalImageOptions } from '../jobs'
import { type ReferenceRole, withReferenceInstruction } from './referenceText'

export interface ReferenceImage extends Picture {
  /** What it shows, in a few words. */
  label?: string
  /** What is to be taken from it. */
  role?: ReferenceRole | null
}

type GivenReference = Partial<ReferenceImage>

interface StillResult {
  url?: string
  blob?: Blob
}

interface ImageClient {
  generate(prompt: string, options: object): Promise<StillResult>
  imageToImage?(file: File, prompt: string, options: object): Promise<StillResult>
}

export type ImageClients = Partial<Record<ImageProvider, ImageClient>>

/** Loads the clients of all services; callers that draw often keep them. */
export async function createDefaultImageClients(): Promise<ImageClients> {
  const [bfl, openai, stability, comfy] = await Promise.all([
    import('./flux'),
    import('./openaiImages'),
    import('./stability'),
    import('../jobs'),
  ])
  return {
    bfl: { generate: bfl.generateImage },
    openai: { generate: openai.generateImage },
    stability: { generate: stability.generateImage, imageToImage: stability.imageToImage },
    comfy: { generate: comfy.generateImage },
  }
}

const inSteps = (pixels: number) => Math.max(256, Math.round(pixels / 16) * 16)

/** About a million pixels in the shape. */
export function sizeForRatio(ratioId: string): { width: number; height: number } {
  const ratio = aspectRatioById(ratioId)
  const shape = ratio ? ratio.width / ratio.height : 16 / 9
  const height = Math.sqrt((1024 * 1024) / shape)
  return { width: inSteps(height * shape), height: inSteps(height) }
}

function referenceFile({ base64, mimeType }: GivenReference): File | null {
  if (!base64) return null
  const type = mimeType || 'image/png'
  const bytes = bytesOf(base64)
  return new File([bytes], `reference.${type.split('/')[1]}`, { type })
}

interface StillOptions {
  prompt: string
  negative?: string
  seed?: number | null
  aspectRatio?: string
  references?: GivenReference | null | readonly (GivenReference | null | undefined)[]
  clients: ImageClients
  /** For the server of this machine. */
  local?: Pick<LocalImageOptions, 'styleLora' | 'signal' | 'onEvent'>
  /** Hears as soon as a service has taken the order. */
  onJob?: (job: object) => void
}

interface Order
  extends Required<Pick<StillOptions, 'negative' | 'aspectRatio'>>,
    Pick<StillOptions, 'local' | 'onJob'> {
  engine: ImageEngine
  client: ImageClient
  prompt: string
  seed?: number
  references: GivenReference[]
}

const modelOf = ({ id }: ImageEngine) => id.slice(id.indexOf(':') + 1)

/** How each service wants to be asked. */
const ROADS: Record<ImageProvider, (order: Order) => Promise<StillResult>> = {
  bfl({ engine, client, prompt, seed, aspectRatio, references, onJob }) {
    const [first] = references
    return client.generate(prompt, {
      model: modelOf(engine),
      ...sizeForRatio(aspectRatio),
      aspectRatio,
      onJob,
      ...(engine.seed && seed !== undefined && { seed }),
      ...(first && {
        referenceImageBase64: first.base64,
        referenceImages: references,
      }),
    })
  },
  comfy: ({ engine, client, prompt, negative, seed, aspectRatio, references, local }) =>
    client.generate(prompt, {
      model: engine.id,
      aspectRatio,
      ...(seed !== undefined && { seed }),
      ...(references.length > 0 && { references }),
      ...(negative && { negative }),
      keepLoaded: true,
      ...local,
    }),
  openai({ engine, client, prompt, aspectRatio, references }) {
    const files = references.map(referenceFile).filter((file) => file !== null)
    const { width, height } = sizeForRatio(aspectRatio)
    return client.generate(prompt, {
      model: modelOf(engine),
      size: `${width}x${height}`,
      ...(files.length > 0 && { referenceImageFile: files[0], referenceImageFiles: files }),
    })
  },
  stability({ client, prompt, negative, aspectRatio, references: [reference] }) {
    const file = reference ? referenceFile(reference) : null
    if (file && client.imageToImage) return client.imageToImage(file, prompt, { strength: 0.65 })
    return client.generate(prompt, { aspectRatio, ...(negative && { negativePrompt: negative }) })
  },
}

/** Draws one picture with one engine, whichever service is behind it. */
export async function generateStill({
  engine,
  prompt,
  negative = '',
  seed,
  aspectRatio = '16:9',
  references = [],
  clients,
  local,
  onJob,
}: StillOptions & { engine: ImageEngine }): Promise<StillResult> {
  const client = clients[engine.provider]
  if (!client?.generate) throw new Error(`Kein Bild-Client für ${engine.provider} konfiguriert.`)
  const road = Object.hasOwn(ROADS, engine.provider) ? ROADS[engine.provider] : undefined
  if (!road) throw new Error(`Unbekannter Bildgenerator: ${engine.provider}`)
  const list = (Array.isArray(references) ? references : [references]) as (GivenReference | null)[]
  const kept = engine.refImages
    ? list
        .filter((reference) => reference !== null && reference !== undefined)
        .slice(0, engine.maxRefImages || 1)
    : []
  const { url, blob } = await road({
    engine,
    client,
    prompt:
      kept.length > 0
        ? withReferenceInstruction(
            prompt,
            kept.map(({ label }) => label || 'reference'),
            kept.map(({ role }) => role),
          )
        : prompt,
    negative,
    seed: seed ?? undefined,
    aspectRatio,
    references: kept,
    local,
    onJob,
  })
  return { url, blob }
}

export async function generateStillById(id: string, options: StillOptions): Promise<StillResult> {
  const engine = imageEngineById(id)
  if (!engine) throw new Error(`Unbekanntes Bildmodell: ${id}`)
  return generateStill({ ...options, engine })
}

export async function imageToReference(
  { url, blob }: StillResult,
  { fetchImpl }: { fetchImpl?: (address: string) => Promise<Response> } = {},
): Promise<(Picture & { url: string | null }) | null> {
  const load = async (address: string) => {
    if (fetchImpl) return (await fetchImpl(address)).blob()
    const loaded = await loadMedia(address)
    return loaded.ok ? loaded.blob : null
  }
  const picture = blob ?? (url ? await load(url) : null)
  return picture?.size ? { ...(await pictureIn(picture)), url: url ?? null } : null
}
