/*
 * Lists the ways out as data, each by the state it ends in. `exit` plays an entrance towards rest
 * backwards, so the curves here run from their end to their start: the default `easeOut` makes a
 * layer leave slowly and then faster. Opacity falls to 0 unless an entry sets its own, and a
 * `tremble` is laid over the result.
 */
import { clamp01 } from '@/common/basics'
import { backOut, bounceOut, type Curve, easeInOut, elasticOut } from './curves'
import { exit, shakeBy } from './preset'

/**
 * Canvas pixels at full strength. Because the default curve runs backwards, half of the time
 * covers only an eighth of the way: `slide-out-left` is then at -37.5.
 */
const FAR = 300
/**
 * Cuts the way into equal beats and dims the odd ones. With 9 beats, progress 0.15 falls into beat
 * 1 and gives 0.25, while 0.25 falls into beat 2 and gives 1. The tiny addition keeps a progress
 * that rounding left just short of a border in the new beat. The result multiplies the fading
 * opacity, and intensity doesn't soften it.
 */
const flicker = (beats: number) => (_: number, progress: number) => ({
  opacity: progress > 0 && Math.floor(progress * beats + 1e-6) % 2 ? 0.25 : 1,
})

/** In a large frame something would still be seen of what has fallen. */
const vanish = (_: number, progress: number) => ({ opacity: clamp01((0.9 - progress) / 0.2) })

/** Dark at once but for a rest that lasts. */
const glow: Curve = (p) => p ** 3

/**
 * An `opacity: 1` switches the usual fade off, so such an entry must vanish in another way:
 * `shrink-out` by its scale of 0, `drop-out` by `vanish`, which is full up to progress 0.7, half
 * at 0.8 and gone from 0.9. With `backOut` the overshoot comes first, so `pop-out` swells to about
 * 1.1 before it shrinks. A scale given by `tremble` is a factor on the state's own scale, not a
 * replacement. Ids must stay as they are, since combinations refer to them by name.
 */
export const EXIT_ANIMATION_PRESETS = [
  exit('fade-out', 'Ausblenden', {}, { curve: easeInOut, tag: 'Beliebt' }),
  exit('slide-out-left', 'Nach links', { translateX: -FAR }),
  exit('slide-out-right', 'Nach rechts', { translateX: FAR }),
  exit('slide-out-up', 'Nach oben', { translateY: -FAR }),
  exit('slide-out-down', 'Nach unten', { translateY: FAR }, { tag: 'Beliebt' }),
  exit('pop-out', 'Wegploppen', { scale: 0 }, { curve: backOut }),
  exit('zoom-out', 'Wegzoomen', { scale: 0.5 }),
  exit('zoom-out-big', 'In die Nähe', { scale: 2.5 }),
  exit('rotate-out', 'Ausdrehen', { rotation: 180, scale: 0.5 }, { durationMs: 600 }),
  exit('bounce-out', 'Abprallen', { translateY: -FAR }, { curve: bounceOut, durationMs: 900 }),
  exit('shrink-out', 'Schrumpfen', { scale: 0, opacity: 1 }),
  exit('glitch-out', 'Störung', {}, { tremble: shakeBy(18, 8) }),
  exit(
    'drop-out',
    'Herausfallen',
    { translateY: FAR * 7, rotation: 25, opacity: 1 },
    { tremble: vanish, durationMs: 600 },
  ),
  exit('dissolve-out', 'Auflösen', {}, { curve: easeInOut, durationMs: 900 }),
  exit('blur-fade-out', 'Sanft vergrößern', { scale: 1.08 }, { durationMs: 700 }),
  exit('whip-out', 'Wegreißen', { translateX: FAR * 4, rotation: 6 }, { durationMs: 300 }),
  exit('spiral-out', 'Spirale', { rotation: 540, scale: 0 }, { durationMs: 900 }),
  exit('flicker-out', 'Flackern', {}, { tremble: flicker(9), durationMs: 600 }),
  exit('float-away-out', 'Wegschweben', { translateY: -160, rotation: 4 }, { durationMs: 1200 }),
  exit('crush-out', 'Zusammensacken', { scale: 0.1, translateY: 120 }, { durationMs: 400 }),
  exit('shake-out', 'Ausschütteln', {}, { tremble: shakeBy(24, 6, 4), durationMs: 600 }),
  exit('elastic-out', 'Elastisch', { scale: 0 }, { curve: elasticOut, durationMs: 1000 }),
  exit('cinematic-out', 'Filmisch', { scale: 1.2 }, { curve: easeInOut, durationMs: 1500 }),
  exit('swing-out', 'Ausschwingen', { rotation: 45 }, { curve: backOut, durationMs: 700 }),
  exit(
    'crumble-out',
    'Zerbröseln',
    { translateY: 90, scale: 0.8 },
    { tremble: shakeBy(10, 10, 3), durationMs: 800 },
  ),
  exit('snap-out', 'Wegschnappen', { scale: 0 }, { durationMs: 200 }),
  exit('ghost-trail-out', 'Davonhuschen', { translateX: 120 }, { curve: easeInOut, durationMs: 1000 }),
  exit('afterglow-out', 'Nachglühen', { scale: 1.05 }, { curve: glow, durationMs: 1200 }),
  exit('word-fade-out', 'Sanft weg', { translateY: -20 }, { durationMs: 800, tag: 'Text' }),
  exit('side-glide-out', 'Seitlich gleiten', { translateX: 200 }, { curve: easeInOut, durationMs: 900 }),
  exit('deep-zoom-out', 'In die Tiefe', { scale: 0.05 }, { durationMs: 1000 }),
  exit('gentle-tilt-out', 'Sanft kippen', { rotation: 10, translateY: 40 }, { durationMs: 900 }),
  exit('scatter-out', 'Zerstreuen', { scale: 1.6 }, { tremble: shakeBy(40, 30, 12), durationMs: 700 }),
  exit('submerge-out', 'Versinken', { translateY: 180, scale: 0.9 }, { curve: easeInOut, durationMs: 1100 }),
  exit('smear-out', 'Wegwischen', { translateX: 420 }, { durationMs: 400 }),
  exit('decay-out', 'Verfallen', { scale: 0.9 }, { tremble: flicker(14), durationMs: 1000 }),
  exit(
    'pulse-away-out',
    'Wegpulsieren',
    {},
    { tremble: (share, p) => ({ scale: 1 + 0.15 * share * Math.sin(p * 6 * Math.PI) }), durationMs: 900 },
  ),
  exit('fold-out', 'Wegkippen', { scale: 0.2, rotation: -90 }, { durationMs: 600 }),
]
