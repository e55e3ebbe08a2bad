import { useCallback, useEffect, useLayoutEffect, useRef } from 'react'
import {
  type Bounds,
  findComp,
  fontSetKey,
  type GraphicDocument,
  graphicFontSet,
  parseFontSetKey,
} from '@/common/graphics'
import { takeUnlessOver } from '@/ui/shell/store'
import { loadFontSet } from './fonts'
import { CompScreen, type ScreenProps } from './screen'

/** How others wait for a view, and have it drawn afresh. */
export interface GraphicHandle {
  /** Fails in immediate mode when a layer could not be drawn. */
  settle(): Promise<void>
  invalidate(): void
}

interface GraphicCompViewProps extends Pick<ScreenProps, 'doc' | 'compId' | 'time' | 'outputScale'> {
  onReady?: (handle: GraphicHandle) => void
  /** Draws with the page instead of with the next picture of the screen. */
  immediate?: boolean
  /** Drawn pixels for one pixel of the page: more for a view that is enlarged by its surroundings. */
  density?: number
  previewMotionBlur?: boolean
  /** What is seen of the composition, in its pixels: more needn't be drawn. The same record for the same part. */
  part?: Bounds | null
  /** Marks the view as what a film takes its pictures from. */
  previewContainer?: boolean
}

/** Has a view drawn again when the fonts of its document, or any others, have come. */
function useFontReload(doc: GraphicDocument | null, reload: () => void) {
  const key = fontSetKey(graphicFontSet(doc))
  useEffect(() => {
    if (key) return takeUnlessOver(loadFontSet(parseFontSetKey(key)), reload)
  }, [key, reload])
  useEffect(() => {
    document.fonts.addEventListener('loadingdone', reload)
    return () => document.fonts.removeEventListener('loadingdone', reload)
  }, [reload])
}

export function GraphicCompView({
  doc,
  compId,
  time,
  onReady,
  immediate = false,
  outputScale = 1,
  density = 1,
  previewMotionBlur = true,
  part = null,
  previewContainer = true,
}: GraphicCompViewProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const screen = useRef<CompScreen>(null)
  const scale = outputScale > 0 && Number.isFinite(outputScale) ? outputScale : 1

  useLayoutEffect(() => {
    const own = new CompScreen(canvas.current!, immediate)
    screen.current = own
    return () => {
      screen.current = null
      own.dispose()
    }
  }, [immediate])

  useLayoutEffect(() => {
    const motionBlur = immediate || previewMotionBlur
    screen.current?.show({ doc, compId, time, outputScale: scale * density, motionBlur, part })
  }, [doc, compId, time, scale, density, immediate, previewMotionBlur, part])

  useLayoutEffect(() => {
    onReady?.({
      settle: () => screen.current?.settle() ?? Promise.resolve(),
      invalidate: () => screen.current?.invalidate(),
    })
  }, [onReady])

  useFontReload(
    doc,
    useCallback(() => screen.current?.invalidate(), []),
  )

  const comp = findComp(doc, compId)
  const width = Math.round((comp?.width ?? 0) * scale)
  const height = Math.round((comp?.height ?? 0) * scale)
  return (
    <div data-preview-container={previewContainer || undefined} style={{ width, height }}>
      <canvas ref={canvas} className="block h-full w-full" />
    </div>
  )
}
