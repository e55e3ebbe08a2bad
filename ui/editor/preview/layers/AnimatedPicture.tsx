import { type RefCallback, type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { mayFail } from '@/common/basics'
import { AnimatedImage } from '../frames/animatedImage'
import { UndrawnClipError } from '../frames/latePictures'
import { show } from './screenSize'
import { useLatePicture } from './useLatePicture'

interface Props extends Pick<React.ComponentProps<'img'>, 'crossOrigin' | 'onError' | 'onLoad'> {
  clipId: string
  address: string
  alt: string
  /** Seconds since the animation began. */
  time: number
  /** Drawn ahead of its time: no frame waits until it can be seen. */
  standby?: boolean
  className?: string
  /** Told of the element that shows the image. */
  register?: RefCallback<HTMLCanvasElement | HTMLImageElement>
}

/** Shows a picture, and closes it. */
function put(frame: VideoFrame, surface: HTMLCanvasElement | null) {
  if (surface) {
    show(frame, surface)
    // What is drawn from this picture follows it as it follows images.
    surface.dispatchEvent(new Event('load'))
  }
  frame.close()
}

function useJoinedRef<Element extends HTMLCanvasElement | HTMLImageElement>(
  own: RefObject<Element | null>,
  register: Props['register'],
) {
  return useCallback(
    (element: Element | null) => {
      own.current = element
      const forget = element && register?.(element)
      return () => {
        own.current = null
        forget?.()
      }
    },
    [own, register],
  )
}

/** An image that may move, at a time of the timeline: it stands, plays and is exported alike. */
export function AnimatedPicture(props: Props) {
  const { clipId, address, alt, time, standby = false, className, register, ...loading } = props
  const image = useRef<Promise<AnimatedImage | null> | null>(null)
  const canvas = useRef<HTMLCanvasElement>(null)
  const still = useRef<HTMLImageElement>(null)
  const [moves, setMoves] = useState(false)
  const drawn = useRef(-1)

  useEffect(() => {
    let isCurrent = true
    const load = async () => {
      const animation = await AnimatedImage.load(address)
      if (!animation) return null
      const { time } = latest.current
      const frame = await animation.frameAt(time).catch((error: Error) => {
        animation.close()
        throw error
      })
      drawn.current = time
      // The still image stays until the canvas has its first picture.
      if (isCurrent) flushSync(() => setMoves(true))
      put(frame, canvas.current)
      return animation
    }
    const loading = mayFail('[gifFrameSync] Failed to decode GIF:', load)
    image.current = loading
    return () => {
      isCurrent = false
      image.current = null
      loading.then((animation) => animation?.close())
    }
  }, [address])

  const prepare = async () => {
    const animation = await image.current
    if (!animation) {
      if (standby) return undefined
      await still.current?.decode().catch(() => {
        throw new UndrawnClipError(clipId, `${alt || 'Das Bild'} konnte nicht geladen werden`)
      })
      return undefined
    }
    const frame = await animation.frameAt(time)
    return () => {
      put(frame, canvas.current)
      drawn.current = time
    }
  }
  useLatePicture(clipId, prepare)

  const latest = useRef({ prepare, time })
  const isDrawing = useRef(false)
  useEffect(() => {
    latest.current = { prepare, time }
    if (moves && drawn.current !== time && !isDrawing.current) void follow()
  })
  /** One picture after the other: a large one may take longer than it is wanted while the film plays. */
  async function follow() {
    isDrawing.current = true
    try {
      for (let shown: number | null = null; shown !== latest.current.time; ) {
        shown = latest.current.time
        const draw = await latest.current.prepare()
        draw?.()
      }
    } catch (error) {
      if (canvas.current) console.warn('[gifFrameSync] No picture:', clipId, (error as Error).message)
    }
    isDrawing.current = false
  }

  const canvasRef = useJoinedRef(canvas, register)
  const stillRef = useJoinedRef(still, register)
  return moves ? (
    <canvas ref={canvasRef} role="img" aria-label={alt} width={0} height={0} className={className} />
  ) : (
    <img
      ref={stillRef}
      src={address}
      alt={alt}
      draggable={false}
      decoding="sync"
      className={className}
      {...loading}
    />
  )
}
