import { Noise, SPECKS } from '../Noise'
import { Sheet } from '../Sheet'
import type { Look } from '../types'
import { cosineWave, num, stepped } from '../waves'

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
const moved = ([x, y]: readonly [number, number]) => `translate(${x}%, ${y}%)`

export const filmGrain: Look = {
  id: 'film-grain',
  name: 'Filmkorn',
  category: 'atmosphere',
  defaults: { intensity: 0.5, speed: 0.35 },
  draw(params, { t, frame }) {
    const intensity = num(params, 'intensity', 0.5)
    const speed = num(params, 'speed', 0.35)
    const [coarse, flicker] = [0.15 / speed, 0.08 / speed]
    const opacity = 0.4 * intensity
    return (
      <>
        <Sheet
          inset="-20%"
          style={{
            opacity: opacity * stepped(GRAIN_FLICKER, t, flicker),
            transform: moved(stepped(GRAIN_OFFSETS, t, coarse)),
            mixBlendMode: 'overlay',
          }}
        >
          <Noise frame={frame} size={2.6} seed={11} />
        </Sheet>
        <Sheet
          inset="-15%"
          style={{
            opacity: 0.5 * opacity,
            transform: moved(stepped(GRAIN_OFFSETS.slice(0, 4).toReversed(), t, 0.7 * coarse)),
            mixBlendMode: 'soft-light',
          }}
        >
          <Noise frame={frame} size={1.8} seed={12} />
        </Sheet>
        <Sheet
          style={{
            background: 'radial-gradient(ellipse, transparent, rgb(0 0 0 / 5%))',
            opacity: (0.3 + 0.1 * cosineWave(t, 2 * flicker)) * intensity,
          }}
        />
      </>
    )
  },
}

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

const scratch = (alphas: readonly [number, number][]) =>
  `linear-gradient(transparent, ${alphas.map(([at, alpha]) => `rgb(255 255 255 / ${alpha}) ${at}%`).join(', ')}, transparent)`

export const retroFilm: Look = {
  id: 'retro-film',
  name: 'Retro-Film',
  category: 'atmosphere',
  defaults: { warmth: 0.45, dust: 0.4, vignette: 0.5, jitter: 0.15 },
  /** The gate doesn't hold the film quite still. */
  camera(params, { t }) {
    const [x, y] = stepped(WEAVE, t, 0.1)
    const reach = 2 * num(params, 'jitter', 0.15)
    return reach ? `translate(${x * reach}px, ${y * reach}px) scale(${1 + reach / 400})` : ''
  },
  draw(params, { t, frame }) {
    const warmth = num(params, 'warmth', 0.45)
    const dust = num(params, 'dust', 0.4)
    const vignette = num(params, 'vignette', 0.5)
    const c = 0.5 * dust
    const isOn = (delay: number, period: number) => Math.floor((t + delay) / period) % 2 === 0
    return (
      <>
        <Sheet style={{ background: `rgb(180 140 80 / ${0.08 * warmth})`, mixBlendMode: 'multiply' }} />
        <Sheet style={{ background: `rgb(112 66 20 / ${0.6 * warmth})`, mixBlendMode: 'color' }} />
        <Sheet
          style={{
            background: `radial-gradient(ellipse, transparent 30%, rgb(0 0 0 / ${0.6 * vignette}))`,
            boxShadow: `inset 0 0 ${30 + 40 * vignette}px rgb(0 0 0 / ${0.3 * vignette})`,
          }}
        />
        {dust > 0 && (
          <>
            <Sheet
              inset="-10%"
              style={{ opacity: 2 * c, transform: moved(stepped(DUST, t, 2)), mixBlendMode: 'screen' }}
            >
              <Noise frame={frame} size={5} seed={21 + Math.floor(t * 2)} grain={SPECKS} />
            </Sheet>
            {isOn(0, 0.075) && (
              <Sheet
                inset="0 auto 0 30%"
                style={{
                  width: 2,
                  background: scratch([
                    [20, 0.4 * c],
                    [50, 0.6 * c],
                    [80, 0.4 * c],
                  ]),
                }}
              />
            )}
            {isOn(0.05, 0.1) && (
              <Sheet
                inset="0 auto 0 65%"
                style={{
                  width: 1,
                  background: scratch([
                    [30, 0.3 * c],
                    [50, 0.5 * c],
                    [70, 0.3 * c],
                  ]),
                }}
              />
            )}
          </>
        )}
        <Sheet style={{ background: `rgb(255 245 230 / ${stepped(FLICKER, t, 0.08)})` }} />
      </>
    )
  },
}
