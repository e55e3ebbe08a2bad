/*
 * Recolours pixels by their brightness, or turns to grey whatever is far from a chosen colour.
 */
import { colourEffect } from './glsl'
import { HUE_DISTANCE } from './qualifiers'

const tintMap = colourEffect('tintMap', { mapBlack: [0, 0, 0], mapWhite: [1, 1, 1], amount: 100 })`
  c = mix(c, mix(u_mapBlack, u_mapWhite, luma(c)), u_amount / 100.0);`

/**
 * Brightness 0.25 gives `y` 0.5, halfway from shadows to midtones; 0.5 is exactly the midtone.
 */
const tritone = colourEffect('tritone', {
  shadows: [0, 0, 0],
  midtones: [0.533, 0.533, 0.533],
  highlights: [1, 1, 1],
  blend: 100,
})`
  float y = luma(c) * 2.0;
  vec3 tone = y < 1.0 ? mix(u_shadows, u_midtones, y) : mix(u_midtones, u_highlights, y - 1.0);
  c = mix(c, tone, u_blend / 100.0);`

/**
 * With no softness, `beyond` jumps from 0 to 1 without reaching the division. Black and white are
 * 1.732 apart, which becomes 180.
 */
const leaveColor = colourEffect(
  'leaveColor',
  { targetColor: [1, 0, 0], tolerance: 30, edgeSoftness: 20, matchMode: 0 },
  HUE_DISTANCE,
)`
  // As a colour the other end of the wheel is as far off as black from white.
  float away = u_matchMode < 0.5
    ? hueDistance(rgbToHsl(c).x, rgbToHsl(u_targetColor).x) * 360.0
    : distance(c, u_targetColor) / 1.732 * 180.0;
  float beyond = away - u_tolerance;
  float grey = beyond < 0.0 ? 0.0 : beyond < u_edgeSoftness ? beyond / u_edgeSoftness : 1.0;
  c = mix(c, vec3(luma(c)), grey);`

export const toningShaders = [tintMap, tritone, leaveColor]
