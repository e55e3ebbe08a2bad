import type { RenderPass, TimelineClip, TimelineTrack } from '@/common/project'

/** The colour of a surface that looks at the viewer. */
const FLAT = 'rgb(128, 128, 255)'

const radians = (degrees: unknown) => (Number(degrees) * Math.PI) / 180 || 0

/** Where a turned clip looks, from -1 to 1 on each axis, as shares of red, green and blue. */
function normalOf({ props = {} }: Pick<TimelineClip, 'props'>): [number, number, number] {
  const [a, b] = [radians(props.rotationX), radians(props.rotationY)]
  const share = (value: number) => (value + 1) / 2
  return [share(Math.sin(b) * Math.cos(a)), share(-Math.sin(a)), share(-Math.cos(b) * Math.cos(a))]
}

/** Gives every painted pixel of a layer one colour. */
const paintFilter = (id: string, [red, green, blue]: readonly number[]) =>
  `<filter id="${id}" x="-50%" y="-50%" width="200%" height="200%" color-interpolation-filters="sRGB">` +
  `<feColorMatrix values="0 0 0 0 ${red} 0 0 0 0 ${green} 0 0 0 0 ${blue} 0 0 0 1 0"/></filter>`

/** This far before the picture a clip is white, and as far behind it black. */
const DEPTH = 1000
const greyOf = ({ props = {} }: Pick<TimelineClip, 'props'>): number[] => {
  const share = Math.min(1, Math.max(0, 0.5 + (Number(props.posZ) || 0) / (2 * DEPTH)))
  return [share, share, share]
}

/** The shadow of a clip without the clip; nothing where it has none. */
function shadowFilter(id: string, { effectInstances }: TimelineClip): string {
  const shadow = effectInstances?.find(
    ({ effectId, enabled }) => effectId === 'dropShadow' && enabled !== false,
  )
  const {
    offsetX = 5,
    offsetY = 5,
    blur = 10,
    opacity = 50,
  } = (shadow?.params ?? {}) as Record<string, number>
  const strength = shadow ? opacity / 100 : 0
  return (
    `<filter id="${id}" x="-50%" y="-50%" width="200%" height="200%" color-interpolation-filters="sRGB">` +
    `<feOffset in="SourceAlpha" dx="${offsetX}" dy="${offsetY}"/><feGaussianBlur stdDeviation="${blur / 2}"/>` +
    `<feColorMatrix values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 ${strength} 0"/></filter>`
  )
}

const SHADE = 'brightness(0) blur(8px) opacity(0.5)'

/** What each pass paints in place of a clip, and the colour behind all of them. */
const PASSES: Readonly<Record<Exclude<RenderPass, 'ao'>, { ground: string; filter: typeof shadowFilter }>> = {
  normal: { ground: FLAT, filter: (id, clip) => paintFilter(id, normalOf(clip)) },
  depth: { ground: '#000000', filter: (id, clip) => paintFilter(id, greyOf(clip)) },
  shadow: { ground: '#ffffff', filter: shadowFilter },
}

/** Has the page show a pass of its clips; answers the colour behind them. */
export function showPass(pass: RenderPass, tracks: readonly TimelineTrack[]): string {
  const style = document.createElement('style')
  const rule = (selector: string, filter: string) =>
    `${selector} { filter: ${filter} !important; mix-blend-mode: normal !important; }`
  if (pass === 'ao') {
    style.textContent = rule('[data-clip-id]:not([data-clip-id] *)', SHADE)
    document.head.append(style)
    return '#ffffff'
  }
  const { ground, filter } = PASSES[pass]
  const clips = tracks.flatMap(({ clips }) => clips)
  const filters = document.createElement('div')
  filters.style.cssText = 'position: absolute; width: 0; height: 0'
  filters.innerHTML = `<svg width="0" height="0">${clips.map((clip, i) => filter(`pass-${i}`, clip)).join('')}</svg>`
  style.textContent = clips
    .map(({ id }, i) => rule(`[data-clip-id="${CSS.escape(id)}"]:not([data-clip-id] *)`, `url(#pass-${i})`))
    .join('\n')
  document.body.append(filters)
  document.head.append(style)
  return ground
}
