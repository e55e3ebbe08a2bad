/*
 * Builds one look for each row of `KINDS`, with the same settings and drawing throughout. Amount,
 * speed, size and colour go to the field of particles, while opacity and blinking act on the sheet
 * around it.
 */
import { ParticleField } from '../ParticleField'
import { particleBlink, particleKind } from '../particles'
import { Sheet } from '../Sheet'
import { type Look, look } from '../types'

const SET = { amount: 1, speed: 1, size: 1, opacity: 1, blinkPerS: 0, blinkLow: 0 }

/**
 * Confetti has no colour here, so its look gets no `color` default. `particlesAt` uses the kind's
 * own list of colours when none is given.
 */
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

export const particleLooks: readonly Look[] = KINDS.map(([kind, name, own]) =>
  look(`particles-${kind}`, name, 'atmosphere', {
    defaults: { ...(own && { color: own }), ...SET },
    draw({ amount, speed, size, color, blinkPerS, blinkLow, ...params }, { t, frame }) {
      const blink = particleBlink(t, blinkPerS, blinkLow)
      const opacity = Math.min(1, Math.max(0, params.opacity)) * blink
      return (
        <Sheet style={{ opacity, mixBlendMode: particleKind(kind).blend, overflow: 'hidden' }}>
          <ParticleField kind={kind} time={t} frame={frame} {...{ amount, speed, size, color }} />
        </Sheet>
      )
    },
  }),
)
