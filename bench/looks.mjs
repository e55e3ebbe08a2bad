// What bench/export.mjs does to the two large clips of its film, each beside a fitting chain of FFmpeg's filters.
export const effect = (effectId, params = {}) => ({
  instanceId: effectId,
  effectId,
  name: effectId,
  enabled: true,
  order: 0,
  params,
  keyframes: {},
})
const words = ['Sommer', 'am See', 'mit Booten', 'und Wind', 'bis es', 'dunkel wird']
const caption = (text, i) => ({
  id: `caption${i}`,
  type: 'text',
  start: 3 * i,
  duration: 3,
  captionData: { text, words: [] },
})
export const S_CURVE = [
  { x: 0, y: 0 },
  { x: 0.3, y: 0.22 },
  { x: 0.7, y: 0.78 },
  { x: 1, y: 1 },
]

/** `most` is how many times as long as the plain film it may take. */
export const LOOKS = {
  plain: { clip: {}, filters: 'null', most: 1 },
  colour: {
    clip: {
      props: { simpleColor: { adjust: { color: { temperature: 30, richness: 20 } } }, contrast: 110 },
    },
    filters: 'colortemperature=5600,eq=contrast=1.1:saturation=1.2',
    most: 1.5,
  },
  table: {
    clip: {
      effectInstances: [
        effect('liftGammaGain', { lift: [0.03, 0, 0], gamma: [1.1, 1, 1], gain: [1, 1, 0.95] }),
        effect('curves', { masterPoints: S_CURVE }),
      ],
    },
    filters: "colorbalance=rs=0.05:rm=0.1:bh=-0.05,curves=master='0/0 0.3/0.22 0.7/0.78 1/1',format=yuv420p",
    most: 2,
  },
  blur: {
    clip: { effectInstances: [effect('gaussianBlur', { radius: 20 })] },
    filters: 'gblur=sigma=8',
    most: 2,
  },
  mask: {
    clip: { props: { cropTop: 10, cropBottom: 10, cropLeft: 8, cropRight: 8 } },
    filters: 'crop=1612:864:154:108,pad=1920:1080:154:108',
    captions: words.map(caption),
    most: 2,
  },
}
