import { type ComponentType, useMemo } from 'react'
import { type ClipType, isShapeType, type MediaItem, SHAPE_TYPES, type TimelineClip } from '@/common/project'
import { useThumbnail } from '@/ui/editor/kit'
import { filmBackground, useFilmstrip, useWaveform } from '@/ui/editor/waveforms'
import { Icon } from '@/ui/shell/kit'
import { mediaSourcePath } from '../mediaPath'
import { clipBars } from '../waveform/clipBars'
import { WaveformBars } from '../waveform/WaveformBars'
import { useClipFacts } from './clipFacts'

export interface ContentProps {
  clip: TimelineClip
  media: MediaItem | undefined
  pxPerSec: number
  /** The part of the clip that is near the window, in pixels from its start. */
  fromPx: number
  toPx: number
}

/** Row height without the lane's line and the clip's margins. */
const CLIP_HEIGHT = 47

const partStyle = ({ fromPx, toPx }: ContentProps) => ({ left: fromPx, width: toPx - fromPx })

/** Its own one may have been cleared up. Never the whole file of a photo: hundreds of them would be read at once. */
const pictureOf = (clip: TimelineClip, media: MediaItem | undefined) =>
  media?.thumbnail || clip.thumbnail || (clip.type === 'image' && !media ? clip.url : null)

function Picture({ url, size }: { url: string; size?: string }) {
  const style = { backgroundImage: `url("${url}")`, backgroundSize: size }
  return <div className="timeline-clip-film inset-x-0" style={style} />
}

function VideoContent(props: ContentProps) {
  const { clip, media, pxPerSec, fromPx, toPx } = props
  const frames = useFilmstrip(clip, media, useClipFacts().projectPath)
  const thumbnail = pictureOf(clip, media)
  // One after the other, as a film: spread over a long clip, a single picture is a blur.
  if (!frames) return thumbnail ? <Picture url={thumbnail} size="auto 100%" /> : null
  const background = filmBackground(clip, frames, media, { pxPerSec, fromPx, toPx, height: CLIP_HEIGHT })
  return <div className="timeline-clip-film" style={{ ...partStyle(props), ...background }} />
}

function AudioContent(props: ContentProps) {
  const { clip, media, pxPerSec, fromPx, toPx } = props
  const path = mediaSourcePath(clip, media)
  const envelope = useWaveform(clip.mediaId, path, useClipFacts().projectPath)?.envelope
  const bars = useMemo(
    () => (envelope ? clipBars(clip, envelope, pxPerSec, fromPx, toPx) : null),
    [envelope, clip, pxPerSec, fromPx, toPx],
  )
  if (!bars) return null
  return (
    <div className="pointer-events-none absolute inset-y-0" style={partStyle(props)}>
      <WaveformBars levels={bars} />
    </div>
  )
}

const CENTRE = 'pointer-events-none absolute inset-0 flex flex-col items-center justify-center'

function ImageContent({ clip, media }: ContentProps) {
  useThumbnail(media)
  if (clip.isFreezeFrame) {
    return (
      <div className={CENTRE}>
        <Icon name="image" />
        <span className="text-[9px]">@{(clip.freezeSourceTime ?? 0).toFixed(1)}s</span>
      </div>
    )
  }
  const picture = pictureOf(clip, media)
  return picture ? <Picture url={picture} /> : null
}

/** A picture takes no height from its edges. */
const STICKER = 'pointer-events-none absolute top-5 left-1 h-[calc(100%-24px)] w-10 leading-none'

function StickerContent({ clip }: ContentProps) {
  const { isGiphy, thumbnail, emoji, stickerSrc } = clip.props ?? {}
  const picture = isGiphy ? thumbnail : stickerSrc
  if (typeof picture === 'string') {
    return <img src={picture} alt="" draggable={false} className={`${STICKER} object-contain`} />
  }
  return typeof emoji === 'string' ? <span className={`${STICKER} text-[20px]`}>{emoji}</span> : null
}

function shapeMarks({ props }: TimelineClip): string[] {
  const copies = (props?.repeater as { copies?: number } | undefined)?.copies
  return [
    Object.keys(props?.expressions ?? {}).length > 0 && 'f(x)',
    Boolean(props?.trimPaths) && 'trim',
    copies !== undefined && `×${copies}`,
  ].filter((mark) => mark !== false)
}

function ShapeContent({ clip }: ContentProps) {
  const { shapeType } = (clip.props?.shape ?? {}) as { shapeType?: string }
  const marks = shapeMarks(clip)
  return (
    <>
      <div className={`${CENTRE} opacity-30`}>
        <Icon name={SHAPE_TYPES[isShapeType(shapeType) ? shapeType : 'rectangle'].icon} size={28} />
      </div>
      {marks.length > 0 && (
        <span className="pointer-events-none absolute right-2 bottom-0.5 text-[10px]">
          {marks.join(' · ')}
        </span>
      )}
    </>
  )
}

/** What a clip shows besides its name; kinds without an entry show only their colour. */
export const CLIP_CONTENTS: Partial<Record<ClipType, ComponentType<ContentProps>>> = {
  video: VideoContent,
  audio: AudioContent,
  image: ImageContent,
  sticker: StickerContent,
  shape: ShapeContent,
}
