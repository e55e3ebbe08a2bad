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

const SHADE = 'brightness(0) blur(8px) opacity(0.5)'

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
  const clips = tracks.flatMap(({ clips }) => clips)
  const filters = document.createElement('div')
  filters.style.cssText = 'position: absolute; width: 0; height: 0'
  filters.innerHTML = `<svg width="0" height="0">${clips
    .map((clip, i) => paintFilter(`pass-${i}`, normalOf(clip)))
    .join('')}</svg>`
  style.textContent = clips
    .map(({ id }, i) => rule(`[data-clip-id="${CSS.escape(id)}"]:not([data-clip-id] *)`, `url(#pass-${i})`))
    .join('\n')
  document.body.append(filters)
  document.head.append(style)
  return FLAT
}
