import type { CSSProperties } from 'react'
import { clamp } from '@/common/basics'
import { type ResponsivePlacement, responsiveAnchorPoint, responsiveFrameRect } from '@/common/frame'
import { shownTime } from '@/common/layout'
import type { ClipProps, Point } from '@/common/project'
import { applyTextTransform, hexToRgba, resolveTextFit, resolveTextOutline } from '@/common/text'
import type { LayerKind, LayerProps } from '../types'
import { useCustomCode } from '../useCustomCode'
import { useFonts } from '../useFonts'
import { asInOneLine } from './asInOneLine'
import { animationTime, lengthOf, runOf, textAt } from './moment'
import { PaintedText } from './paint'
import { areBoxes, directionOf } from './pieces'
import { textRoom } from './room'
import { rollCrawlTransform, titleModeOf, titleTransform } from './scroll'
import { TextOnPath, textPathSize } from './TextPath'
import { backgroundBoxOf, fontStyleOf, isStretched, textBoxStyle, textPaintOf } from './typography'
import { textUnits } from './units'

const MIDDLE = { x: 50, y: 50 }

/** The place of the frame that a text is tied to, in percent. */
function anchorOf({ clip, scene }: LayerProps) {
  const placement = clip.props?.responsive as ResponsivePlacement | undefined
  if (!placement) return null
  const frame = responsiveFrameRect(scene.tracks, shownTime(scene), placement.relativeTo)
  return responsiveAnchorPoint(placement, frame)
}

/** Percent of the frame that stay free above and below many lines. */
const EDGE = 2

/** Where the middle of a text stands that is tied to a height of the frame: all of its lines are seen. */
function seenWhole(height: number, textHeight: number): number {
  const least = Math.min(50, textHeight / 2 + EDGE)
  return textHeight > 0 ? clamp(height, least, 100 - least) : height
}

/** Share of the frame's width that stays free at each side of lines that break by themselves. */
const MARGIN = 0.05

/** Where a title was held as wide as it was, that is free already. */
function marginBeside({ responsive, textFit }: ClipProps, { x }: Point): number {
  if (!textFit?.autoWrap) return 0
  const isFitted = (responsive as ResponsivePlacement).isFitted
  return isFitted ? Math.max(0, MARGIN - Math.abs(x - 50) / 100) : MARGIN
}

const usesCode = (props: ClipProps) =>
  Boolean(props.contentExpression) ||
  ((props.textAnimators ?? []) as { rangeSelector?: { type?: string } }[]).some(
    ({ rangeSelector }) => rangeSelector?.type === 'expression',
  )

function TextLayer(layer: LayerProps) {
  const { clip, scene, style } = layer
  const { props = {} } = clip
  useCustomCode(clip.id, usesCode(props))
  useFonts(clip)

  const elapsed = clip.timelineClipTime
  const { headStart, length } = runOf(clip)
  // A piece of a title that was pulled longer since ends with its clip.
  const whole = Math.max(length, headStart + lengthOf(clip))
  const animated = animationTime(elapsed + headStart, whole, props) - headStart
  // The page itself would write "µm" as "MM".
  const source = applyTextTransform(textAt(clip, scene, animated), props)
  const path = props.textPath?.pathData ? props.textPath : null
  const scroll = props.rollCrawl?.type ? props.rollCrawl : null
  const title = titleModeOf(props)
  const anchor = anchorOf(layer)
  const room = textRoom(clip, scene, anchor ?? MIDDLE)
  const font = fontStyleOf(props, source)
  const margin = anchor ? (marginBeside(props, anchor) * scene.width) / (room.scale || 1) : 0
  const fit =
    path || scroll || title
      ? null
      : resolveTextFit(props, source, {
          canvasW: scene.width,
          canvasH: scene.height,
          cx: room.middle.x,
          cy: room.middle.y,
          scale: room.scale,
          fontFamily: String(font.fontFamily),
          outlineWidth: resolveTextOutline(props)?.width,
          padX: margin + (props.bgBoxEnabled ? Number(props.bgBoxPaddingX ?? 24) : 0),
          padY: props.bgBoxEnabled ? Number(props.bgBoxPaddingY ?? 12) : 0,
        })
  const text = fit && !isStretched(props, fit) ? fit.text : source
  const linesHeight = fit?.height && !fit.fixed ? (100 * fit.height * (room.scale || 1)) / scene.height : 0
  const fontSize = Number(fit?.fontSize ?? font.fontSize)
  const pieces = textUnits(clip, text, elapsed, animated)
  const units = pieces && !path ? asInOneLine(pieces, props, fontSize) : pieces

  const moved = scroll
    ? rollCrawlTransform(scroll, elapsed + headStart, length, room)
    : title && titleTransform(title, (elapsed + headStart) / length, room)
  const transform = [anchor && 'translate(-50%, -50%)', style.transform, moved].filter(Boolean).join(' ')
  const element: CSSProperties = {
    ...style,
    ...font,
    ...(areBoxes(units) && { textDecorationLine: 'none' }),
    // The gradient of the letters fills the line under them too.
    ...(textPaintOf(props).fill?.backgroundClip && { textDecorationColor: 'transparent' }),
    // Words that pass from the side stay on their line, however long that is.
    ...textBoxStyle((scroll?.type ?? title) === 'crawl' ? { ...props, textWidth: undefined } : props, fit),
    transform,
    // What moves by its own length is as long as its words.
    ...(moved && { overflow: 'visible', height: undefined }),
    ...(title === 'roll' && { whiteSpace: 'pre-wrap', maxWidth: '100%' }),
    ...(path && { position: 'relative', flex: 'none', maxWidth: 'none', ...textPathSize(path, props) }),
    ...(anchor && {
      position: 'absolute',
      left: `${anchor.x}%`,
      top: `${seenWhole(anchor.y, linesHeight)}%`,
    }),
  }
  // Before the first of the words that it grows with, a box would be a dot.
  const box = units?.every(({ style }) => style.display === 'none') ? null : backgroundBoxOf(props)
  // Inside of columns a background would fall into as many pieces.
  const { columnCount, columnGap, ...around } = element
  const columns: CSSProperties | false = columnCount !== undefined && {
    columnCount,
    columnGap,
    // The first one is where reading begins.
    direction: directionOf(text),
    width: '100%',
    maxHeight: '100%',
    // A line that has room there is seen, also alone.
    orphans: 1,
    widows: 1,
  }
  return (
    <div data-text-content="true" style={around}>
      {path ? (
        <TextOnPath props={props} path={path} text={text} units={units} showsPath={!scene.exportMode} />
      ) : (
        <div
          style={{
            textTransform: 'none',
            ...columns,
            ...(box && !props.bgBoxPerLine && { ...box.room, background: hexToRgba(box.color, box.opacity) }),
          }}
        >
          <PaintedText
            props={props}
            text={text}
            units={units}
            fontSize={fontSize}
            lineBox={props.bgBoxPerLine ? box : null}
            flow={element.whiteSpace === 'pre-wrap' ? 'wrapped' : 'lines'}
          />
        </div>
      )}
    </div>
  )
}

/** A line as titles of this look show it. */
export function TextSample({ props, text }: { props: ClipProps; text: string }) {
  const font = fontStyleOf(props, text)
  return (
    <span style={{ ...font, ...textBoxStyle(props, null) }}>
      <PaintedText
        props={props}
        text={text}
        units={null}
        fontSize={Number(font.fontSize)}
        lineBox={backgroundBoxOf(props)}
        flow="lines"
      />
    </span>
  )
}

export const textLayer: LayerKind = { applies: (clip) => clip.type === 'text', Layer: TextLayer }
