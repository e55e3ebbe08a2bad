/*
 * Draws the masks that simple filters can do, letterbox bars and a vignette, and hands the others
 * back as data. Types that need transparency give no filters but a flag with their settings. Masks
 * that are off, and unknown types, give an empty list without that flag.
 */
import type { MaskSettings } from '@/common/project'

interface MaskFilters {
  filters: string[]
  /** The mask needs a transparent picture, which this road doesn't make. */
  requiresComplexOverlay: boolean
  maskType?: string
  maskParams?: Pick<MaskSettings, 'transform' | 'feather' | 'invert' | 'opacity' | 'mode' | 'presetId'>
}

const BARS: Record<string, number> = { 'letterbox-235': 2.35, 'letterbox-185': 1.85 }
const WITH_ALPHA = new Set(['shape', 'radial-gradient', 'linear-gradient', 'split', 'frame'])

export function buildMaskFilters(
  mask: MaskSettings | null | undefined,
  width: number,
  height: number,
): MaskFilters {
  const plain = (...filters: string[]): MaskFilters => ({ filters, requiresComplexOverlay: false })
  if (!mask?.enabled) return plain()
  const { type = '', params, transform, feather, invert, opacity, mode, presetId } = mask
  if (type === 'letterbox') {
    // A known preset beats the clip's own ratio; 2.35 stands in where both are missing or the
    // ratio is 0.
    const bars = BARS[presetId ?? ''] ?? (params?.aspectRatio || 2.35)
    const aspect = width / height
    // The picture is already at least this wide, and bars would have no height or a negative one.
    if (bars <= aspect) return plain()
    // For 1920x1080 and 2.35 the bars take 263 rows together, so 131 each, and the lower one
    // begins at 949.
    const h = Math.round((height * (1 - aspect / bars)) / 2)
    const black = `w=${width}:h=${h}:c=black@${mode === 'overlay-spotlight' ? (opacity ?? 1) : 1}:t=fill`
    return plain(`drawbox=x=0:y=0:${black}`, `drawbox=x=0:y=${height - h}:${black}`)
  }
  if (type === 'vignette')
    return plain(`vignette=a=${(Math.PI / (4 - 2 * (params?.intensity ?? 0.5))).toFixed(3)}`)
  if (WITH_ALPHA.has(type)) {
    console.log(`[FFmpeg] Complex mask type '${type}' requires overlay compositing - skipping in export`)
    const maskParams = { transform, feather, invert, opacity, mode, presetId }
    return { filters: [], requiresComplexOverlay: true, maskType: type, maskParams }
  }
  console.warn(`[FFmpeg] Unknown mask type: ${type}`)
  return plain()
}
