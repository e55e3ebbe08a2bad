/*
 * Describes the retro and analog looks as data: each row names a style, and the builder from
 * stylesOf turns it into a VideoStyle. The hint is German, for the person who chooses, while look,
 * palette, camera, grade and negative are English, for the models. withStyle quotes the first four
 * of these; negative is kept apart and gets the shared list of unwanted things added. No row names
 * preferred engines, so these styles end up with just the local ones that styles/index.ts appends.
 */
import { stylesOf, type VideoStyle } from './types'

/**
 * Fixes the category once, so that no row can land in another one.
 */
const retro = stylesOf('retro')

/**
 * The palette is split at a comma and a space, so "sepia, ivory, soot" becomes three colours.
 * Preview holds ground, accent and main colour, then scene and pattern. A grade without colours
 * has to be echoed in the look, as in silentfilm, and such a film look may name no rain, smoke or
 * silhouettes. Negative must not forbid night, daylight or mood, which belong to the story.
 */
export const RETRO_STYLES: readonly VideoStyle[] = [
  retro('retrofilm', 'Super-8-Film', {
    hint: 'Warmes Familienkino mit Korn und Lichtflecken',
    look: 'home movie on Super 8 film of the 1970s, heavy grain, gate weave, light leaks at the edges',
    palette: 'faded orange, olive, cream, brown',
    camera: 'zoom in quickly, playful and handheld',
    grade: 'warm faded colours, soft focus, dust and scratches',
    negative: 'clean digital picture, cold colours',
    preview: ['#f0cf9b', '#e8763c', '#7b7a3e', 'beach', 'grain'],
  }),
  retro('vhs', 'VHS', {
    hint: 'Videokassette der Achtziger mit Zeilen und Farbsäumen',
    look: 'home video on VHS of the 1980s, scan lines, tracking errors, smeared colours, low resolution',
    palette: 'washed red, muddy blue, grey',
    camera: 'zoom in clumsily with a shaky camcorder',
    grade: 'low contrast, chroma bleeding, bright spots clip',
    negative: 'crisp high resolution, cinema look',
    preview: ['#2b2f4a', '#e0486b', '#6f86b8', 'tvset', 'scanlines'],
  }),
  retro('polaroid', 'Polaroid', {
    hint: 'Blasse Sofortbilder mit milchigen Schatten',
    look: 'live-action film shot on instant film, the scene fills the whole frame, milky shadows, soft centre, slight vignette',
    palette: 'pale cyan, butter yellow, dusty pink',
    camera: 'push in very slowly, subject in the middle',
    grade: 'faded blacks, greenish shadows, creamy highlights',
    negative: 'white photo border, photo held in a hand, high contrast, vivid colours',
    preview: ['#e6efe6', '#f3a98a', '#6fa5a1', 'sailboat', 'gradient'],
  }),
  retro('lomo', 'Lomo', {
    hint: 'Knallige Farben, dunkle Ecken, schiefer Blick',
    look: 'toy camera photography, plastic lens, strong vignette, cross-processed film, light leaks',
    palette: 'saturated green, yellow, crimson',
    camera: 'drift past from the hip, tilted, close',
    grade: 'high contrast, shifted colours, dark corners',
    negative: 'studio light, perfect sharpness, muted colours',
    preview: ['#1f7a6d', '#ffd23f', '#d63a3a', 'beach', 'grain'],
  }),
  retro('silentfilm', 'Stummfilm', {
    hint: 'Flackerndes Schwarz-Weiß der Zwanziger',
    look: 'black and white silent film of the 1920s, flicker, scratches, painted sets',
    palette: 'sepia, ivory, soot',
    camera: 'pan slowly, whole figures with theatrical gestures',
    grade: 'orthochromatic black and white, warm tint',
    negative: 'colour, camera shake',
    preview: ['#d9ccb0', '#f7efdc', '#4a4138', 'street', 'mono'],
  }),
  retro('technicolor', 'Technicolor', {
    hint: 'Satte Farben großer Studiofilme der Fünfziger',
    look: 'three-strip Technicolor studio film of the 1950s, lavish sets, painted skies, glowing costumes',
    palette: 'ruby red, emerald, royal blue, gold',
    camera: 'crane up elegantly over the whole set',
    grade: 'rich saturated primaries, bright even light',
    negative: 'washed-out colours, handheld',
    preview: ['#3f8fd0', '#ffcf3a', '#c4432b', 'desert', 'gradient'],
  }),
  retro('synthwave', 'Synthwave', {
    hint: 'Neongitter, Palmen und eine Sonne aus Streifen',
    look: 'synthwave airbrush illustration of the 1980s, chrome, neon grids, outside a striped sun and palm silhouettes',
    palette: 'hot pink, violet, cyan, sunset orange',
    camera: 'fly forward towards the horizon',
    grade: 'glowing gradients, deep purple night',
    negative: 'photograph, natural light, earth tones',
    preview: ['#2a0f52', '#ff5fa2', '#7a3df0', 'landscape', 'grid'],
  }),
]
