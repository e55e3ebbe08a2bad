import { Fragment } from 'react'
import {
  CAPTION_PADDING,
  CAPTION_STYLE,
  captionFontSize,
  captionRoom,
  largestCaptionSize,
  type TimedWord,
  withRoomForLines,
  wordGaps,
} from '@/common/captions'
import { fontFamilyStack } from '@/common/fonts'
import type { Size } from '@/common/geometry'
import { codePointLength, defaultTextMeasure, fitFontString } from '@/common/text'
import type { ActiveClip } from '@/common/timeline'
import type { LayerKind } from './types'
import { useFonts } from './useFonts'

const EASE_S = 0.1

/** How far a word is lit, 0 to 1. Its own time says so, not the clock: a film draws each moment alone. */
function litPart({ start, end }: TimedWord, time: number): number {
  if (time < start || start === end) return 0
  if (time < end) return Math.min(1, 0.25 + (time - start) / EASE_S)
  return Math.max(0, 1 - (time - end) / EASE_S)
}

const PLACES: Readonly<Record<string, object>> = {
  top: { top: '5%' },
  center: { top: '50%', transform: 'translateY(-50%)' },
  bottom: { bottom: '8%' },
}
const positionOf = ({ captionData }: ActiveClip) => captionData?.style?.position ?? CAPTION_STYLE.position
const SIDES: Readonly<Record<string, string>> = { left: 'flex-start', right: 'flex-end' }

const MEASURED = 100

/** What brings a bold word to the width that it has else, in shares of its size. */
function tightened(text: string, family: string): string {
  const measure = defaultTextMeasure()
  const [regular, bold] = [400, 700].map((weight) =>
    measure(text, fitFontString(false, weight, MEASURED, family)),
  ) as [number, number]
  return `${((regular - bold) / MEASURED / codePointLength(text)).toFixed(4)}em`
}

interface LitWordProps {
  text: string
  color: string
  isBold: boolean
  family: string
}

/** No other word moves while it is spoken. */
const LitWord = ({ text, color, isBold, family }: LitWordProps) => (
  <span
    data-word={text}
    style={{
      color,
      fontWeight: isBold ? 700 : 400,
      letterSpacing: isBold ? tightened(text, family) : undefined,
    }}
  >
    {text}
  </span>
)

function Caption({ clip, frame }: { clip: ActiveClip; frame: Size }) {
  useFonts(clip)
  const { text: written = '', words, style } = clip.captionData ?? {}
  const look = { ...CAPTION_STYLE, ...style }
  const seconds = clip.timelineClipTime
  const family = fontFamilyStack(look.font, written)
  // Letters are rather smaller than a word is broken, but still to be read.
  const whole = Math.max(look.size / 2, largestCaptionSize(written, look.font, frame))
  const fontSize = captionFontSize(Math.min(look.size, whole), frame)
  const room = captionRoom(fontSize, frame)
  const font = fitFontString(false, 400, fontSize, family)
  const text = withRoomForLines(written, (line) => defaultTextMeasure()(line, font) <= room)
  const gaps = wordGaps(text, words?.length ?? 0)
  return (
    <div
      data-caption={clip.id}
      className="flex px-[5%]"
      style={{
        justifyContent: SIDES[look.alignment] ?? 'center',
        opacity: (clip.props?.opacity ?? 100) / 100,
      }}
    >
      <span
        className="max-w-[90%] rounded-[4px] leading-[1.4] text-pretty whitespace-pre-wrap wrap-anywhere"
        style={{
          padding: `0.2em ${CAPTION_PADDING}em`,
          fontFamily: family,
          fontSize,
          color: look.color,
          background: look.background,
          textAlign: look.alignment,
          // Else an Arabic sentence would begin with its full stop.
          unicodeBidi: 'plaintext',
          textShadow: '0 1px 3px rgb(0 0 0 / 60%)',
        }}
      >
        {look.isLit && words?.length
          ? words.map((word, index) => (
              <Fragment key={index}>
                <LitWord
                  text={word.text}
                  color={`color-mix(in srgb, ${look.highlightColor} ${100 * litPart(word, seconds)}%, ${look.color})`}
                  isBold={seconds >= word.start && seconds < word.end}
                  family={family}
                />
                {gaps[index]}
              </Fragment>
            ))
          : text}
      </span>
    </div>
  )
}

/** What is being said, over everything else in the picture; several at one place stand below each other. */
export const CaptionLayer = ({ captions, frame }: { captions: readonly ActiveClip[]; frame: Size }) =>
  captions.length > 0 && (
    <div className="pointer-events-none absolute inset-0" style={{ zIndex: 9995 }}>
      {[...new Set(captions.map(positionOf))].map((position) => (
        <div
          key={position}
          className="absolute inset-x-0 flex flex-col"
          style={PLACES[position] ?? { top: 0 }}
        >
          {captions
            .filter((clip) => positionOf(clip) === position)
            .map((clip) => (
              <Caption key={clip.id} clip={clip} frame={frame} />
            ))}
        </div>
      ))}
    </div>
  )

/** Captions lie over the whole picture, so nothing of them is drawn among the clips. */
export const captionKind: LayerKind = {
  applies: ({ captionData }) => Boolean(captionData),
  hasOwnEffects: true,
  Layer: () => null,
}
