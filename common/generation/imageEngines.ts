/**
 * Lists the engines that draw pictures and says which of them are offered. The helpers local and
 * cloud fill in what their kinds share, so each row states just its differences. IMAGE_ENGINES
 * also holds engines that are not offered, so that their ids still resolve to a name and traits,
 * while the shorter list of ids decides what is put forward.
 */
export type ImageProvider = 'comfy' | 'bfl' | 'openai' | 'stability'

export interface ImageEngine {
  /** The provider, a colon and the model. */
  id: string
  name: string
  desc: string
  provider: ImageProvider
  /** Whose key, or whose reachability, it needs. */
  keyService: ImageProvider
  local: boolean
  refImages: boolean
  maxRefImages: number
  seed: boolean
  costPerImageUsd: number
  badge?: string
}

/**
 * refImages follows from maxRefImages, so the two agree: 0 gives false, 3 gives true.
 */
const local = (model: string, name: string, desc: string, maxRefImages = 0): ImageEngine => ({
  id: `comfy:${model}`,
  name,
  desc: `Auf diesem PC, kostenlos — ${desc}`,
  provider: 'comfy',
  keyService: 'comfy',
  local: true,
  refImages: maxRefImages > 0,
  maxRefImages,
  seed: true,
  costPerImageUsd: 0,
  badge: 'LOKAL',
})

/**
 * refImages is left out, because cloud derives it from maxRefImages and a row must not contradict
 * that.
 */
type CloudTraits = Partial<Pick<ImageEngine, 'maxRefImages' | 'seed' | 'costPerImageUsd' | 'badge'>>

/**
 * The traits are spread last and replace the defaults: a row with maxRefImages 2 and a badge keeps
 * seed false and a price of 0.04.
 */
const cloud = (
  provider: ImageProvider,
  model: string,
  name: string,
  desc: string,
  traits: CloudTraits = {},
): ImageEngine => ({
  id: `${provider}:${model}`,
  name,
  desc,
  provider,
  keyService: provider,
  local: false,
  refImages: (traits.maxRefImages ?? 0) > 0,
  maxRefImages: 0,
  seed: false,
  costPerImageUsd: 0.04,
  ...traits,
})

export const IMAGE_ENGINES: readonly ImageEngine[] = [
  local('flux-schnell', 'Flux.1 Schnell (lokal)', '4 Schritte, ~10 s'),
  local('flux-dev', 'Flux.1 dev (lokal)', 'langsamer, feiner'),
  local(
    'qwen-image-edit',
    'Qwen-Image-Edit (lokal, mit Referenz)',
    'zeichnet aus bis zu drei Referenzbildern, ~30 s',
    3,
  ),
  local(
    'qwen-image-2.1-turbo',
    'Qwen-Image 2.1 Turbo (lokal)',
    '8 Schritte, Text oder bis zu 16 Referenzbilder',
    16,
  ),
  cloud('bfl', 'flux-2-max', 'Flux 2 Max', 'Bestes Textrendering, 4 MP, nimmt Referenzbilder', {
    maxRefImages: 4,
    seed: true,
    costPerImageUsd: 0.08,
    badge: 'TOP',
  }),
  cloud('bfl', 'flux-pro-1.1', 'Flux 1.1 Pro', 'Fotorealistisch und schnell', {
    maxRefImages: 1,
    seed: true,
  }),
  cloud('bfl', 'flux-pro-1.1-ultra', 'Flux 1.1 Ultra', 'Höchste Auflösung, 4 MP', {
    maxRefImages: 1,
    seed: true,
    costPerImageUsd: 0.06,
  }),
  cloud(
    'openai',
    'gpt-image-2.6-sunburst',
    'GPT Image 2.6',
    'Folgt Anweisungen am genauesten, nimmt Referenzbilder',
    { maxRefImages: 2, badge: 'TOP' },
  ),
  cloud('stability', 'sd3', 'Stable Diffusion 3', 'Gute Kontrolle, echter Negativ-Prompt', {
    maxRefImages: 1,
    badge: 'TOP',
  }),
]

export const imageEngineById = (id?: string | null): ImageEngine | null =>
  IMAGE_ENGINES.find((engine) => engine.id === id) ?? null

/**
 * The order matters: these cost the same, so without a usable wish pickImageEngine takes the first
 * that is reachable and accepts two or more reference pictures.
 */
const OFFERED_IMAGE_ENGINE_IDS = [
  'comfy:qwen-image-2.1-turbo',
  'comfy:qwen-image-edit',
  'comfy:flux-dev',
] as const

/**
 * An id without a row is dropped here instead of leaving a null in the list.
 */
export const offeredImageEngines = (): ImageEngine[] =>
  OFFERED_IMAGE_ENGINE_IDS.flatMap((id) => imageEngineById(id) ?? [])
export const isOfferedImageEngine = (id?: string | null): boolean =>
  (OFFERED_IMAGE_ENGINE_IDS as readonly (string | null | undefined)[]).includes(id)

/**
 * Without a badge the key is absent, not undefined.
 */
export const imageEngineSummary = ({ id, name, desc, provider, badge }: ImageEngine) => ({
  id,
  name,
  desc,
  provider,
  ...(badge && { badge }),
})
