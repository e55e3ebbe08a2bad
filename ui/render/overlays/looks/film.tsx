/*
 * Imitates film with two looks: plain grain, and an old reel with sepia, dust, scratches, flicker
 * and an unsteady gate. Both take their shifts and brightness from short tables, with stepped
 * choosing by the clip's time, so nothing here is remembered between frames. Painting goes through
 * Painted, and the grain pictures come from the cache behind paintGrain.
 */
import { paintGrain, SPECKS } from '../grain'
import { Painted, paintVignette } from '../Painted'
import { Sheet } from '../Sheet'
import { look } from '../types'
import { stepped } from '../waves'

/**
 * Small steps that far turns into percent of the picture: [-2, -3] becomes -19.4 and -39.9.
 * paintGrain wraps them round, so no edge is bared.
 */
const GRAIN_OFFSETS = [
  [0, 0],
  [-2, -3],
  [3, 1],
  [-1, 4],
  [2, -2],
  [-3, 2],
  [1, -4],
  [-2, 3],
  [4, -1],
  [-1, -2],
] as const
const GRAIN_FLICKER = [1, 1.1, 0.9, 1.15]
/** So far that no grain is found again. */
const far = ([x, y]: readonly [number, number]) => [9.7 * x, 13.3 * y] as const

export const filmGrain = look('film-grain', 'Filmkorn', 'atmosphere', {
  defaults: { intensity: 0.5, speed: 0.35 },
  draw({ intensity, speed }, { t, frame }) {
    // Speed divides the step's length: at 0.35 the grain jumps about every 0.43 seconds and
    // flickers about every 0.23.
    const at = far(stepped(GRAIN_OFFSETS, t, 0.15 / speed))
    const flicker = stepped(GRAIN_FLICKER, t, 0.08 / speed)
    return (
      <Sheet style={{ opacity: Math.min(1, 0.7 * intensity * flicker), mixBlendMode: 'overlay' }}>
        <Painted frame={frame} coarseness={2.4} paint={(context) => paintGrain(context, { seed: 11, at })} />
      </Sheet>
    )
  },
})

const WEAVE = [
  [0, 0],
  [0.5, -0.3],
  [-0.3, 0.5],
  [0.2, 0.2],
  [-0.4, -0.2],
] as const
const DUST = [
  [0, 0],
  [-2, 3],
  [1, -2],
  [-1, 1],
] as const
const FLICKER = [0.02, 0.04, 0.01]

/**
 * The place is a share of the canvas, but the width is in drawn pixels: 1 covers three pixels of
 * the film at the coarseness used here. The caller's globalAlpha weakens the scratch further.
 */
function paintScratch(context: CanvasRenderingContext2D, at: number, width: number, alpha: number) {
  const { height } = context.canvas
  const along = context.createLinearGradient(0, 0, 0, height)
  for (const [stop, share] of [
    [0, 0],
    [0.25, 0.7],
    [0.5, 1],
    [0.75, 0.7],
    [1, 0],
  ] as const)
    along.addColorStop(stop, `rgb(255 255 255 / ${alpha * share})`)
  context.fillStyle = along
  context.fillRect(at * context.canvas.width, 0, width, height)
}

export const retroFilm = look('retro-film', 'Retro-Film', 'atmosphere', {
  defaults: { warmth: 0.45, dust: 0.4, vignette: 0.5, jitter: 0.15 },
  /** The gate doesn't hold the film quite still. */
  camera(params, { t }) {
    const [x, y] = stepped(WEAVE, t, 0.1)
    const reach = 2 * params.jitter
    // The picture grows along with the shift to cover the edges. Jitter 0.15 gives a reach of 0.3,
    // so a shift of at most 0.15 pixels and a scale of 1.00075. Without jitter the empty string is
    // dropped when the moves are joined.
    return reach ? `translate(${x * reach}px, ${y * reach}px) scale(${1 + reach / 400})` : ''
  },
  draw(params, { t, frame }) {
    const { warmth, dust } = params
    // The period is the length of one half: a scratch shows for that long and is then gone for as
    // long.
    const isOn = (delay: number, period: number) => Math.floor((t + delay) / period) % 2 === 0
    return (
      <>
        <Sheet style={{ backdropFilter: `sepia(${Math.min(1, warmth).toFixed(3)})` }} />
        <Sheet>
          <Painted
            frame={frame}
            coarseness={3}
            paint={(context, width, height) => {
              paintVignette(context, 0.3, 0.6 * params.vignette)
              if (dust > 0) {
                context.globalAlpha = Math.min(1, dust)
                // A new set of specks twice a second, from eight seeds in turn. They repeat after
                // four seconds, so the cache of twelve pictures can hold them all at one size.
                const seed = 21 + (Math.floor(t * 2) % 8)
                paintGrain(context, { seed, grain: SPECKS, at: stepped(DUST, t, 2) })
                if (isOn(0, 0.075)) paintScratch(context, 0.3, 1, 0.6)
                if (isOn(0.05, 0.1)) paintScratch(context, 0.65, 1, 0.45)
              }
              // Undoes the dust's opacity, which would otherwise weaken the flicker too.
              context.globalAlpha = 1
              context.fillStyle = `rgb(255 245 230 / ${stepped(FLICKER, t, 0.08)})`
              context.fillRect(0, 0, width, height)
            }}
          />
        </Sheet>
      </>
    )
  },
})
