/*
 * Draws the four colour scopes of a frame: waveform, RGB parade, histogram and vectorscope. Every
 * scope hands Plot a canvas size and a draw function, and Plot runs that function in an effect
 * once the canvas is in the page. Counting and density pictures come from ./measure, and the code
 * here decides only size, colour and place. Waveform and parade pass through layer and put, while
 * the histogram fills paths and the vectorscope writes its pixels itself before lines go on top.
 */
import { useEffect, useRef } from 'react'
import {
  columnBins,
  computeHistogram,
  type DensityLayer,
  logIntensity,
  renderDensityColumns,
  type ScopeChannel,
  type ScopeFrame,
  VECTORSCOPE_TARGETS,
  vectorscopeBins,
} from './measure'

type Draw = (context: CanvasRenderingContext2D) => void

/** A canvas that is drawn again for each frame. */
function Plot({ width, height, label, draw }: { width: number; height: number; label: string; draw: Draw }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  // Has no dependency list on purpose of effect: it runs after every render of Plot, as draw is a
  // new closure each time. The canvas is cleared first, since paths would otherwise pile up on the
  // last frame.
  useEffect(() => {
    const context = canvas.current!.getContext('2d', { willReadFrequently: true })!
    context.clearRect(0, 0, width, height)
    draw(context)
  })
  return (
    <canvas
      ref={canvas}
      width={width}
      height={height}
      role="img"
      aria-label={label}
      className="absolute inset-0 size-full"
    />
  )
}

const COLORS = {
  luma: [140, 255, 200],
  red: [255, 60, 60],
  green: [60, 255, 60],
  blue: [70, 110, 255],
} as const
const RGB = ['red', 'green', 'blue'] as const

/**
 * The offset is the picture column at which the layer starts. Left at 0, several channels lie on
 * top of each other, as in the waveform.
 */
const layer = (frame: ScopeFrame, columns: number, channel: ScopeChannel, offset = 0): DensityLayer => ({
  ...columnBins(frame, columns, channel),
  color: COLORS[channel],
  offset,
})

/**
 * Width and height come from the canvas, so the array matches what ImageData demands. putImageData
 * replaces pixels instead of blending them, so all layers must come in one call: a second call
 * would wipe out the first.
 */
const put = (context: CanvasRenderingContext2D, layers: DensityLayer[]) => {
  const { width, height } = context.canvas
  context.putImageData(new ImageData(renderDensityColumns(layers, width, height), width, height), 0, 0)
}

/**
 * Only the channel 'rgb' gives three layers; any other string shows luma. The 256 columns asked
 * for equal the canvas width.
 */
export const WaveformScope = ({ frame, channel }: { frame: ScopeFrame; channel: string }) => (
  <Plot
    width={256}
    height={256}
    label="Waveform"
    draw={(context) =>
      put(
        context,
        (channel === 'rgb' ? RGB : (['luma'] as const)).map((name) => layer(frame, 256, name)),
      )
    }
  />
)

/**
 * With a gap of 4 the canvas is 3 * 128 + 2 * 4 = 392 wide. The channels start at columns 0, 132
 * and 264, and the last one ends exactly at 392.
 */
const PARADE_COLUMNS = 128
const PARADE_GAP = 4

export const ParadeScope = ({ frame }: { frame: ScopeFrame }) => (
  <Plot
    width={3 * PARADE_COLUMNS + 2 * PARADE_GAP}
    height={256}
    label="RGB-Parade"
    draw={(context) =>
      put(
        context,
        RGB.map((name, i) => layer(frame, PARADE_COLUMNS, name, i * (PARADE_COLUMNS + PARADE_GAP))),
      )
    }
  />
)

/**
 * Picked by channel index, so the order must stay that of the channels from computeHistogram.
 */
const FILLS = ['rgb(255 80 80 / 60%)', 'rgb(80 255 80 / 60%)', 'rgb(80 80 255 / 60%)']

export const HistogramScope = ({ frame }: { frame: ScopeFrame }) => (
  <Plot
    width={512}
    height={288}
    label="Histogramm"
    draw={(context) => {
      const { width, height } = context.canvas
      const { channels, max } = computeHistogram(frame.data)
      // Without a count there is nothing to scale by, and count / max would be NaN. The canvas
      // stays cleared.
      if (!max) return
      // Overlapping areas add up, so where red and green both have counts the fill turns yellowish
      // instead of the last colour hiding the others.
      context.globalCompositeOperation = 'lighter'
      for (const [c, counts] of channels.entries()) {
        context.beginPath()
        context.moveTo(0, height)
        // Level 0 lies at x = 0 and level 255 at x = 512. The largest count reaches the top, and
        // half of it gives y = 288 - 144 = 144.
        for (const [level, count] of counts.entries())
          context.lineTo((level / 255) * width, height - (count / max) * height)
        context.lineTo(width, height)
        context.fillStyle = FILLS[c]!
        context.fill()
      }
      // The next draw gets the same context with its state, so the mode must not stay behind.
      context.globalCompositeOperation = 'source-over'
    }}
  />
)

export const VECTORSCOPE_SIZE = 280
const MARGIN = 4
const GRATICULE = 'rgb(255 255 255 / 35%)'
/** Degrees; faces of all people lie along it. */
const SKIN_TONE = (123 * Math.PI) / 180

/**
 * Lays circle, cross, skin tone line and target boxes over the finished picture. Targets are given
 * in units of the radius with v upwards, hence the minus for y. At size 280 the radius is 136, and
 * the skin tone line ends near (66, 26).
 */
function drawGraticule(context: CanvasRenderingContext2D, size: number) {
  const middle = size / 2
  const radius = middle - MARGIN
  context.strokeStyle = GRATICULE
  context.fillStyle = GRATICULE
  context.font = '10px sans-serif'
  context.beginPath()
  context.arc(middle, middle, radius, 0, 2 * Math.PI)
  // Each moveTo starts a new piece of the path, so one stroke at the end draws all lines without
  // joining them.
  context.moveTo(0, middle)
  context.lineTo(size, middle)
  context.moveTo(middle, 0)
  context.lineTo(middle, size)
  context.moveTo(middle, middle)
  context.lineTo(middle + Math.cos(SKIN_TONE) * radius, middle - Math.sin(SKIN_TONE) * radius)
  for (const { label, uv } of VECTORSCOPE_TARGETS) {
    const [x, y] = [middle + uv[0] * radius, middle - uv[1] * radius]
    context.rect(x - 4, y - 4, 8, 8)
    context.fillText(label, x + 7, y + 3)
  }
  context.stroke()
}

export const VectorscopeView = ({ frame, size = VECTORSCOPE_SIZE }: { frame: ScopeFrame; size?: number }) => (
  <Plot
    width={size}
    height={size}
    label="Vektorskop"
    draw={(context) => {
      const radius = size / 2 - MARGIN
      // For size 280 this asks for 2 * 136 + 1 = 273 cells. An odd number has a middle cell, and
      // from corner 4 it falls on 4 + 136 = 140, where the graticule crosses.
      const { side, counts, max } = vectorscopeBins(frame.data, Math.round(2 * radius + 1), 2)
      const picture = new ImageData(side, side)
      // New image data is transparent. This sets each pixel to opaque black, the alpha being the
      // highest byte on little-endian machines.
      new Uint32Array(picture.data.buffer).fill(0xff000000)
      const strengthOf = logIntensity(max)
      for (let i = 0; i < counts.length; i++) {
        // Cells of strength 0 keep the black. Full strength gives 160, 255, 230, and the array
        // rounds fractions itself.
        const strength = strengthOf(counts[i]!)
        if (strength) picture.data.set([120 * strength + 40, 255 * strength, 200 * strength + 30, 255], i * 4)
      }
      const corner = Math.round(size / 2 - radius)
      context.putImageData(picture, corner, corner)
      // Points glow, and the more the fewer there are: the one of a plain picture must be seen too.
      const share = (max * 8) / frame.data.length
      context.filter = `blur(1.5px) brightness(${1.5 + 12 * share})`
      context.globalCompositeOperation = 'lighter'
      // Draws the canvas onto itself, blurred and added, so sharp points stay under their glow. It
      // needs drawImage because putImageData ignores filter and blending. A share near 0 brightens
      // by 1.5, a share of 0.5 by 7.5.
      context.drawImage(context.canvas, 0, 0)
      // Filter and mode are set back before the graticule, or its lines would be blurred and added
      // too.
      context.filter = 'none'
      context.globalCompositeOperation = 'source-over'
      drawGraticule(context, size)
    }}
  />
)
