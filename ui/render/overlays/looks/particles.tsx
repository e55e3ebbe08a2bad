import { ParticleField } from '../ParticleField'
import { particleBlink, particleKind } from '../particles'
import { Sheet } from '../Sheet'
import type { Look } from '../types'
import { num } from '../waves'

const SET = { amount: 1, speed: 1, size: 1, opacity: 1, blinkPerS: 0, blinkLow: 0 }

const KINDS: readonly [kind: string, name: string, color?: string][] = [
  ['sparks', 'Funken', '#FF9A3C'],
  ['embers', 'Glut', '#FF7A1A'],
  ['snow', 'Schnee', '#FFFFFF'],
  ['dust', 'Staub', '#FFF2D6'],
  ['rain', 'Regen', '#BFD9FF'],
  ['confetti', 'Konfetti'],
  ['glitter', 'Glitzer', '#FFF6C2'],
  ['fog', 'Nebel', '#DADDE2'],
  ['bokeh', 'Bokeh-Lichter', '#FFD9A0'],
  ['rays', 'Lichtstrahlen', '#FFF3D0'],
]

export const particleLooks: readonly Look[] = KINDS.map(([kind, name, color]) => ({
  id: `particles-${kind}`,
  name,
  category: 'atmosphere',
  defaults: color ? { color, ...SET } : SET,
  draw(params, { t, frame }) {
    const blink = particleBlink(t, num(params, 'blinkPerS', 0), num(params, 'blinkLow', 0))
    const { amount, speed, size, color } = params
    const opacity = Math.min(1, Math.max(0, num(params, 'opacity', 1))) * blink
    return (
      <Sheet style={{ opacity, mixBlendMode: particleKind(kind).blend, overflow: 'hidden' }}>
        <ParticleField kind={kind} time={t} frame={frame} {...{ amount, speed, size, color }} />
      </Sheet>
    )
  },
}))
