/*
 * Unpacks a template in memory and turns its JSON files into typed parts. Manifest, animation and
 * property list must all be present, and the animation must pass `isLottie`; the thumbnail may be
 * absent and is then null.
 */
import { strFromU8, type Unzipped, unzipSync } from 'fflate'
import { isLottie, type LottieAnimation } from '@/common/graphics/lottie'
import type { EssentialGraphic } from '@/common/project'

export interface Mogrt {
  manifest: { name?: string }
  animation: LottieAnimation
  properties: (Partial<EssentialGraphic> & { layer?: string })[]
  /** JPEG. */
  thumbnail: Uint8Array | null
}

const WANTED = ['manifest.json', 'animation.json', 'essential_properties.json', 'thumbnail.jpg']
/** Unpacked, a template is some megabytes at most. */
const MAX_BYTES = 64 * 1024 ** 2

function recordIn(files: Unzipped, name: string): unknown {
  const content = files[name]
  if (!content) throw new Error(`Invalid .mogrt file: missing ${name}`)
  return JSON.parse(strFromU8(content))
}

export async function parseMogrt(file: Blob): Promise<Mogrt> {
  const files = unzipSync(new Uint8Array(await file.arrayBuffer()), {
    // Skips an entry before it is inflated, going by the size the archive states. A required file
    // above the limit is therefore reported as missing, while a thumbnail that large just becomes
    // null.
    filter: ({ name, originalSize }) => WANTED.includes(name) && originalSize <= MAX_BYTES,
  })
  const manifest = recordIn(files, 'manifest.json') as Mogrt['manifest']
  const animation = recordIn(files, 'animation.json')
  const properties = recordIn(files, 'essential_properties.json')
  if (!isLottie(animation)) throw new Error('Die Vorlage enthält keine lesbare Animation.')
  return {
    manifest,
    animation,
    properties: Array.isArray(properties) ? properties : [],
    thumbnail: files['thumbnail.jpg'] ?? null,
  }
}
