/*
 * Lists the effects that recolour, shift, spread or reroute colour channels, all built with the
 * same painted helper. The option table for channel sources sits above the list because four
 * selects draw on it.
 */
import { select, slider } from '../parameters'
import { degrees, effectsOf, pixels } from '../shaded'

/**
 * Just one builder is taken here, so every entry below is made the same way.
 */
const { painted } = effectsOf('color')

/**
 * Keys are the values a select stores, and the texts are its labels, so renaming a key changes
 * stored settings while renaming a label does not. A key added here appears in all four source
 * selects, since the alpha one spreads this table before adding 'full' to its own copy.
 */
const CHANNEL_SOURCES = {
  red: 'Red',
  green: 'Green',
  blue: 'Blue',
  alpha: 'Alpha',
  luminance: 'Luminance',
}

/**
 * Channel Shift starts with six zero offsets and Shift Channels with each output fed by its own
 * channel, so both begin neutral. Minimax starts at 'max' with a radius of 4, and its radius can't
 * go below 1. Its two combined modes differ in order, which is why both exist as options.
 */
export const colorEffects = [
  painted('colorama', 'Colorama', ['#ff6b6b', '#48dbfb'], {
    description: 'Maps luminance values through a color cycle palette',
    tags: ['colorama', 'color', 'cycle', 'rainbow', 'palette', 'hue'],
    parameters: [
      degrees('inputPhase', 'Input Phase', 0, 'Phase rotation of input luminance'),
      slider('outputCycle', 'Output Cycle', 1, [0.1, 5, 0.1], 'Number of color cycles'),
      slider('saturation', 'Sättigung', 100, [0, 200, 1], 'Output saturation', '%'),
    ],
  }),
  painted('channelShift', 'Channel Shift', ['#ef4444', '#22c55e'], {
    description: 'Offset R/G/B channels independently for split-color effects',
    tags: ['channel', 'shift', 'rgb', 'split', 'offset'],
    parameters: [
      pixels('redShiftX', 'Red Shift X', 0, [-50, 50], 'Horizontal red channel offset'),
      pixels('redShiftY', 'Red Shift Y', 0, [-50, 50], 'Vertical red channel offset'),
      pixels('greenShiftX', 'Green Shift X', 0, [-50, 50], 'Horizontal green channel offset'),
      pixels('greenShiftY', 'Green Shift Y', 0, [-50, 50], 'Vertical green channel offset'),
      pixels('blueShiftX', 'Blue Shift X', 0, [-50, 50], 'Horizontal blue channel offset'),
      pixels('blueShiftY', 'Blue Shift Y', 0, [-50, 50], 'Vertical blue channel offset'),
    ],
  }),
  painted('minimax', 'Minimax', ['#f97316', '#fbbf24'], {
    description: 'Morphological erode/dilate operation per channel',
    tags: ['minimax', 'erode', 'dilate', 'morphological', 'min', 'max'],
    parameters: [
      select('operation', 'Operation', 'max', 'Erode or dilate', {
        min: 'Min',
        max: 'Max',
        'min-then-max': 'Min→Max',
        'max-then-min': 'Max→Min',
      }),
      pixels('radius', 'Radius', 4, [1, 10], 'Effect radius'),
      select('channel', 'Channel', 'rgb', 'Channel to affect', {
        rgb: 'RGB',
        red: 'Red',
        green: 'Green',
        blue: 'Blue',
        alpha: 'Alpha',
      }),
    ],
  }),
  painted('shiftChannels', 'Shift Channels', ['#3b82f6', '#ec4899'], {
    description: 'Route input channels to different output channels',
    tags: ['shift', 'channels', 'swap', 'route', 'rgba'],
    parameters: [
      select('redFrom', 'Red From', 'red', 'Source for red output', CHANNEL_SOURCES),
      select('greenFrom', 'Green From', 'green', 'Source for green output', CHANNEL_SOURCES),
      select('blueFrom', 'Blue From', 'blue', 'Source for blue output', CHANNEL_SOURCES),
      select('alphaFrom', 'Alpha From', 'alpha', 'Source for alpha output', {
        ...CHANNEL_SOURCES,
        full: 'Full',
      }),
    ],
  }),
]
