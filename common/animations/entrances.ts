/*
 * Lists the ways in as data: each entry gives the hidden state, and `entrance` turns it into a
 * function that leads from there to rest. Properties left out stay at rest, except opacity, which
 * starts at 0. Without further options an entry takes 500 ms and slows down towards its end.
 */
import { backOut, bounceOut, elasticOut } from './curves'
import { entrance, shakeBy } from './preset'

/**
 * Canvas pixels at full strength; at an intensity of 50 a slide starts only 150 away.
 */
const FAR = 300

/**
 * Curves that overshoot carry the layer past rest: at progress 0.6 `backOut` gives about 1.1, so
 * `pop-in` stands at scale 1.1.
 */
export const ENTRANCE_ANIMATION_PRESETS = [
  entrance('fade-in', 'Einblenden', {}, { tag: 'Beliebt' }),
  entrance('slide-in-left', 'Von links', { translateX: -FAR }),
  entrance('slide-in-right', 'Von rechts', { translateX: FAR }),
  entrance('slide-in-up', 'Von unten', { translateY: FAR }, { tag: 'Beliebt' }),
  entrance('slide-in-down', 'Von oben', { translateY: -FAR }),
  entrance('pop-in', 'Aufpoppen', { scale: 0 }, { curve: backOut, tag: 'Beliebt' }),
  entrance('zoom-in', 'Heranzoomen', { scale: 0.5 }),
  entrance('zoom-in-big', 'Aus der Nähe', { scale: 2.5 }),
  entrance('rotate-in', 'Eindrehen', { rotation: -180, scale: 0.5 }, { durationMs: 600 }),
  entrance('bounce-in', 'Aufprallen', { translateY: -FAR }, { curve: bounceOut, durationMs: 900 }),
  entrance('elastic-in', 'Elastisch', { scale: 0 }, { curve: elasticOut, durationMs: 1000 }),
  entrance('flip-in-x', 'Hereinkippen', { scale: 0.2, rotation: 90 }, { durationMs: 600 }),
  // Titles reveal themselves word by word; anything else fades.
  entrance('typewriter-in', 'Schreibmaschine', {}, { durationMs: 1000, tag: 'Text' }),
  entrance('glitch-in', 'Störung', {}, { tremble: shakeBy(18, 8) }),
  entrance('drop-in', 'Hereinfallen', { translateY: -FAR, rotation: -12 }, { curve: backOut }),
  entrance('stomp-in', 'Aufstampfen', { scale: 3 }, { curve: bounceOut, durationMs: 600 }),
  entrance('rise-in', 'Aufsteigen', { translateY: 80 }, { durationMs: 800 }),
  entrance('swing-in', 'Einschwingen', { rotation: -45 }, { curve: elasticOut, durationMs: 1000 }),
]
