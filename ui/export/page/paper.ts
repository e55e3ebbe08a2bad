import type { ExportTimelinePayload, TimelineClip } from '@/common/project'
import { exportedClips } from '@/common/timeline'
import { blendModeOf } from '@/ui/render/blend-modes'

const ID = 'paper'

/** Darkens each colour by what its brightest part asks for, so that its tone stays. */
const shadeFilter = (shades: readonly number[]) => {
  const channels = ['1 0 0', '0 1 0', '0 0 1'].map(
    (part, i) =>
      `<feColorMatrix in="SourceGraphic" values="${`${part} 0 0 `.repeat(3)}0 0 0 0 1" result="part${i}"/>`,
  )
  const table = ['R', 'G', 'B'].map((c) => `<feFunc${c} type="table" tableValues="${shades.join(' ')}"/>`)
  return [
    `<svg width="0" height="0"><filter id="${ID}" color-interpolation-filters="sRGB">`,
    ...channels,
    '<feBlend in="part0" in2="part1" mode="lighten"/><feBlend in2="part2" mode="lighten"/>',
    `<feComponentTransfer>${table.join('')}</feComponentTransfer>`,
    '<feComposite in2="SourceGraphic" operator="arithmetic" k1="1"/></filter></svg>',
  ].join('')
}

/** What pages draw beside clips: colours that a transition or a look lays over them, captions, and layers of the ground. */
const BESIDE_CLIPS = [
  '[data-transition-layer]',
  '[data-sheet]:not([style*="mix-blend"], [style*="backdrop"])',
  '[data-caption]',
  '[data-paper]',
]

/** Ways to mix in which white leaves what lies below as it is: less than white would darken that. */
const NEEDS_WHITE = new Set([
  ...['multiply', 'darken', 'color-burn', 'classic-color-burn', 'linear-burn'],
  ...['stencil-luma', 'silhouette-luma'],
])

const isMixedInWhite = ({ blendMode }: TimelineClip) => NEEDS_WHITE.has(blendModeOf(blendMode))

/** Shows all but HDR footage as dark as that footage is shown, while it is switched on. */
export function createPaper(payload: ExportTimelinePayload) {
  const { paperShades, media } = payload
  if (!paperShades) return { switchOn: (_: boolean) => {}, remove() {} }
  const bright = new Set(media.flatMap(({ id, isBright }) => (isBright ? [id] : [])))
  const isOwn = (clip: TimelineClip) =>
    clip.type !== 'precomp' && !bright.has(clip.mediaId ?? '') && !isMixedInWhite(clip)
  const clips = exportedClips(payload).filter(isOwn)
  // What a clip's own layer does to its picture stays. Some ways to mix show it again.
  const selectors = clips.flatMap(({ id }) => {
    const name = CSS.escape(id)
    return [`clip-id="${name}"`, `copy-of="${name}"`, `copy-of$="/${name}"`].map(
      (layer) => `[data-${layer}] > div`,
    )
  })
  const style = document.createElement('style')
  // The page takes the second where a layer has a filter of its own.
  style.textContent = `${[...selectors, ...BESIDE_CLIPS].join()} { filter: url(#${ID}); --paper: url(#${ID}) }`
  const filters = document.createElement('div')
  filters.style.cssText = 'position: absolute; width: 0; height: 0'
  filters.innerHTML = shadeFilter(paperShades)
  document.body.append(filters)
  document.head.append(style)
  return {
    switchOn(isOn: boolean) {
      style.disabled = !isOn
    },
    remove() {
      style.remove()
      filters.remove()
    },
  }
}
