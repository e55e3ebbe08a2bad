import { backOut, bounceOut, elasticOut } from './curves'
import { entrance, shakeBy } from './preset'

const FAR = 300

export const ENTRANCE_ANIMATION_PRESETS = [
  entrance('fade-in', 'Einblenden', { opacity: 0 }, { tag: 'Beliebt' }),
  entrance('slide-in-left', 'Von links', { translateX: -FAR, opacity: 0 }),
  entrance('slide-in-right', 'Von rechts', { translateX: FAR, opacity: 0 }),
  entrance('slide-in-up', 'Von unten', { translateY: FAR, opacity: 0 }, { tag: 'Beliebt' }),
  entrance('slide-in-down', 'Von oben', { translateY: -FAR, opacity: 0 }),
  entrance('pop-in', 'Aufpoppen', { scale: 0, opacity: 0 }, { curve: backOut, tag: 'Beliebt' }),
  entrance('zoom-in', 'Heranzoomen', { scale: 0.5, opacity: 0 }),
  entrance('zoom-in-big', 'Aus der Nähe', { scale: 2.5, opacity: 0 }),
  entrance('rotate-in', 'Eindrehen', { rotation: -180, scale: 0.5, opacity: 0 }, { durationMs: 600 }),
  entrance(
    'bounce-in',
    'Aufprallen',
    { translateY: -FAR, opacity: 0 },
    { curve: bounceOut, durationMs: 900 },
  ),
  entrance('elastic-in', 'Elastisch', { scale: 0, opacity: 0 }, { curve: elasticOut, durationMs: 1000 }),
  entrance('flip-in-x', 'Hereinkippen', { scale: 0.2, rotation: 90, opacity: 0 }, { durationMs: 600 }),
  // Titles reveal themselves word by word; anything else fades.
  entrance('typewriter-in', 'Schreibmaschine', { opacity: 0 }, { durationMs: 1000, tag: 'Text' }),
  entrance('glitch-in', 'Störung', { opacity: 0 }, { tremble: shakeBy(18, 8) }),
  entrance('drop-in', 'Hereinfallen', { translateY: -FAR, rotation: -12, opacity: 0 }, { curve: backOut }),
  entrance('stomp-in', 'Aufstampfen', { scale: 3, opacity: 0 }, { curve: bounceOut, durationMs: 600 }),
  entrance('rise-in', 'Aufsteigen', { translateY: 80, opacity: 0 }, { durationMs: 800 }),
  entrance(
    'swing-in',
    'Einschwingen',
    { rotation: -45, opacity: 0 },
    { curve: elasticOut, durationMs: 1000 },
  ),
]
