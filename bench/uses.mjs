// What people usually do with clips, a second each: its clips from the back to the front.
import { effect, S_CURVE } from './looks.mjs'

/**
 * What is passed in comes last and wins, so video({ mediaId: 'third' }) shows the third film
 * instead of the first.
 */
const video = (more) => ({ type: 'video', mediaId: 'first', ...more })
const other = (more) => video({ mediaId: 'second', ...more })
/**
 * The second film with its own props, usually laid over the first one; anything beside the props,
 * such as keyframes or effects, goes into the second argument.
 */
const placed = (props, more) => other({ props, ...more })
/**
 * Size and colour are defaults that the props may replace, as the yellow title does.
 */
const text = (props, more) => ({ type: 'text', props: { fontSize: 90, color: '#ffffff', ...props }, ...more })
/**
 * One set of measures serves all shapes, so a star and an ellipse differ only in shapeType. Props
 * of the caller are added beside shape and fill, and a fill of its own would replace the red one.
 */
const shape = (shapeType, props, more) => ({
  type: 'shape',
  props: {
    shape: { shapeType, width: 300, height: 220, outerRadius: 160, innerRadius: 70, points: 5 },
    fill: { type: 'solid', color: '#ff4466' },
    ...props,
  },
  ...more,
})
/**
 * The time serves as id, so two keys of one property must not share a time.
 */
const key = (time, value) => ({ id: `${time}`, time, value, easing: 'linear' })
/**
 * Covers the whole second in a straight line: moved('scale', 100, 120) stands at 110 after half a
 * second.
 */
const moved = (name, from, to) => ({ [name]: [key(0, from), key(1, to)] })
/**
 * Without an argument the style is undefined, which leaves the look of the caption to whoever
 * draws it.
 */
const caption = (style) => ({
  type: 'text',
  captionData: { text: 'Ein Boot auf dem See', words: [], style },
})
/**
 * Both handles have no length, so the edges between such corners are straight.
 */
const corner = (x, y) => ({ x, y, inX: 0, inY: 0, outX: 0, outY: 0 })
/**
 * Three corners and closed, so a triangle whose last corner joins the first.
 */
const mask = {
  id: 'mask',
  name: 'mask',
  closed: true,
  vertices: [corner(20, 15), corner(85, 40), corner(35, 90)],
}
/**
 * Has no medium of its own. Placed last in a list, it lies in front of the video that it is meant
 * to change.
 */
const look = (effectId) => ({ isLook: true, type: 'effect', effectId })
/** In the middle of its second, from the first clip to the second. */
const cut = (type) => [{ cut: { type, duration: 0.6 } }]

/**
 * The keys are the names of the uses and have to stay unique. Clips carry neither id, start nor
 * duration, and media are named only by ids such as 'first', 'upright' or 'green', so the code
 * that plays the list has to supply all of these. A new use with a new medium needs that medium
 * there too.
 */
export const USES = {
  untouched: [video()],
  'scaled up': [video({ props: { scale: 130, posX: 40 } })],
  small: [video(), placed({ scale: 30, posX: 301.5, posY: -181 })],
  cropped: [video(), placed({ cropLeft: 21, cropTop: 13, cropBottom: 7, scale: 90 })],
  turned: [video(), placed({ scale: 50, rotation: 17 })],
  mirrored: [video({ props: { flipH: true } })],
  translucent: [video(), placed({ opacity: 45 })],
  multiply: [video(), other({ blendMode: 'multiply' })],
  screen: [video(), other({ blendMode: 'screen' })],
  overlay: [video(), other({ blendMode: 'overlay' })],
  'moving picture': [video(), placed({ scale: 40 }, { keyframes: moved('posX', -300, 300) })],
  'slow zoom': [video({ keyframes: moved('scale', 100, 120) })],
  'fade in': [video({ animation: { in: { presetId: 'fade-in', durationMs: 800 } } })],
  'half speed': [video({ speed: { mode: 'standard', rate: 0.5 } })],
  'speed of 130 %': [video({ speed: { mode: 'standard', rate: 1.3 } })],
  'mixed slow motion': [video({ speed: { mode: 'standard', rate: 0.4 }, frameBlending: 'frame-mix' })],
  backwards: [video({ mediaId: 'third', isReversed: true })],
  '25 frames a second': [video({ mediaId: 'fourth' })],
  upright: [video({ mediaId: 'upright' })],
  'upright and small': [video({ mediaId: 'upright', props: { scale: 50, posX: 100 } })],
  'unsharp background': [video({ mediaId: 'upright', props: { bgBlur: { enabled: true } } })],
  'fills the frame': [video({ mediaId: 'upright', props: { fitMode: 'cover' } })],
  photo: [{ type: 'image', mediaId: 'photo' }],
  'photo with zoom': [{ type: 'image', mediaId: 'photo', keyframes: moved('scale', 100, 125) }],
  logo: [video(), { type: 'image', mediaId: 'logo', props: { scale: 40, posX: 350, posY: 190 } }],
  'free mask': [video(), other({ bezierMasks: [mask] })],
  title: [video(), text({ text: 'Sommer am See' })],
  'title with shadow': [
    video(),
    text({
      text: 'Sommer am See',
      color: '#ffdd33',
      shadowEnabled: true,
      shadowBlur: 12,
      strokeEnabled: true,
      strokeColor: '#aa2200',
      strokeWidth: 4,
    }),
  ],
  'animated title': [
    video(),
    text({ text: 'Sommer' }, { animation: { in: { presetId: 'slide-up', durationMs: 900 } } }),
  ],
  shapes: [video(), shape('star'), shape('ellipse', { posX: 300, opacity: 60 })],
  captions: [video(), caption()],
  'yellow captions': [
    video(),
    caption({ color: '#ffe600', background: 'transparent', size: 34, position: 'top' }),
  ],
  'adjusted layer': [video(), look('film-grain')],
  vignette: [video({ props: { vignette: 60 } })],
  look: [video({ effectInstances: [effect('lookTable', { look: 'cinematic', intensity: 80 })] })],
  'graded part': [
    video(),
    placed({ scale: 45, posX: 200 }, { effectInstances: [effect('curves', { masterPoints: S_CURVE })] }),
  ],
  'black and white': [video({ effectInstances: [effect('grayscale')] })],
  sharpened: [video({ effectInstances: [effect('sharpen')] })],
  'chroma key': [video(), video({ mediaId: 'green', effectInstances: [effect('ultraKey')] })],
  'drop shadow': [video(), placed({ scale: 50 }, { effectInstances: [effect('dropShadow')] })],
  crossfade: cut('crossfade'),
  'through black': cut('dip-black'),
  pushed: cut('push-left'),
  wiped: cut('wipe-right'),
  'round cut': cut('iris'),
  'zoomed cut': cut('zoom-in'),
  'blurred cut': cut('blur-in'),
  'cut with light': cut('light-leak'),
}
