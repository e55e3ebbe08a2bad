import { clipReference, slider } from '../parameters'
import { thumbnailGradient } from '../swatches'
import type { EffectDefinition } from '../types'

export const timeStepEffects: EffectDefinition[] = [
  {
    id: 'posterize-time',
    displayName: 'Zeit rastern',
    category: 'time',
    description: 'Zeigt weniger Bilder je Sekunde, wie ein Daumenkino',
    thumbnail: thumbnailGradient('#0e7490', '#164e63'),
    tags: ['posterize', 'time', 'bildrate', 'stop motion', 'ruckeln', 'zeit'],
    renderFn: 'applyPosterizeTime',
    gpuAccelerated: false,
    earlierFrames: 10,
    parameters: [
      slider('fps', 'Bilder je Sekunde', 12, [6, 30, 1], 'Wie oft das Bild wechselt', {
        keyframeable: false,
      }),
    ],
  },
  {
    id: 'force-motion-blur',
    displayName: 'Bewegungsunschärfe',
    category: 'time',
    description: 'Verwischt, was sich bewegt, mit den Bildern davor',
    thumbnail: thumbnailGradient('#155e75', '#a5f3fc'),
    tags: ['motion', 'blur', 'bewegung', 'unschärfe', 'belichtung', 'zeit'],
    renderFn: 'applyForceMotionBlur',
    gpuAccelerated: false,
    earlierFrames: 10,
    parameters: [
      slider('frames', 'Bilder', 4, [2, 11, 1], 'Wie viele Bilder sich mischen', { keyframeable: false }),
    ],
  },
  {
    id: 'time-displacement',
    displayName: 'Zeitversatz',
    category: 'time',
    description: 'Zeigt helle Stellen früher als dunkle',
    thumbnail: thumbnailGradient('#083344', '#22d3ee'),
    tags: ['time', 'displacement', 'zeit', 'versatz', 'slit scan', 'verzögerung'],
    renderFn: 'applyTimeDisplacement',
    gpuAccelerated: false,
    earlierFrames: 10,
    parameters: [
      clipReference('mapLayer', 'Karte', 'Ebene, deren Helligkeit versetzt; ohne Auswahl der Clip selbst'),
      slider('frames', 'Bilder', 10, [1, 10, 1], 'Wie weit helle Stellen zurückliegen'),
    ],
  },
]
