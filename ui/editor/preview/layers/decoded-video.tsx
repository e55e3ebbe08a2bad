/*
 * Shows a clip's video by decoding the wanted frame and painting it on a canvas. The reader is
 * made for the first picture, kept for later ones and closed on unmounting. Where decoding fails,
 * the parent is told through onUndecodable and nothing is painted.
 */
import { useEffect, useRef } from 'react'
import { mediaFrameRate, seekTarget } from '@/common/timeline'
import { FrameReader } from '../frames/frame-reader'
import { elementTimeOf } from '../media/address'
import { registered, usePreviewScope } from '../panel/preview-scope'
import { useLatePicture } from './use-late-picture'
import type { PictureProps } from './video-element'

interface Props extends PictureProps {
  onUndecodable(): void
}

/** A clip's video as an export draws it: exactly the wanted frame, decoded from the file. */
export function DecodedVideo({ clip, address, className, style, onUndecodable }: Props) {
  const { elements } = usePreviewScope()
  const canvas = useRef<HTMLCanvasElement>(null)
  const reader = useRef<FrameReader | null>(null)
  useEffect(
    () => () => {
      reader.current?.close()
      reader.current = null
    },
    [],
  )
  useLatePicture(clip.id, async () => {
    reader.current ??= new FrameReader(address)
    const target = seekTarget(elementTimeOf(clip), mediaFrameRate(clip.mediaItem))
    const frame = await reader.current.frameAt(target).catch((error: Error) => {
      console.warn('[PreviewPanel] Decoding failed, playing the file instead:', clip.id, error.message)
      onUndecodable()
      return null
    })
    // Decoding and painting are apart: this paints a frame that is already there, and does nothing
    // if the canvas has gone meanwhile.
    return () => {
      const surface = canvas.current
      if (!frame || !surface) return
      // Setting a canvas's size empties it even when the size stays the same, so it is set only on
      // a change.
      if (surface.width !== frame.displayWidth) surface.width = frame.displayWidth
      if (surface.height !== frame.displayHeight) surface.height = frame.displayHeight
      const context = surface.getContext('2d')!
      // Without this, an earlier picture would show through a frame with transparent parts.
      context.clearRect(0, 0, surface.width, surface.height)
      frame.draw(context, 0, 0, surface.width, surface.height)
    }
  })
  return (
    <canvas
      ref={(surface) => {
        canvas.current = surface
        return registered(elements.pictures, clip.layerKey)(surface)
      }}
      className={className}
      style={style}
    />
  )
}
