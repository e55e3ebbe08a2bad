/*
 * Shows the position and colour of the composition's pixel under the pointer. A listener on the
 * window notes each pointer move, and at most once per animation frame the drawn canvas is looked
 * up in the page and read at that point. The result goes into state and from there into two
 * columns, a swatch and a hex value. Outside the picture, dashes and a hint take their place.
 */
import { useEffect, useState } from 'react'
import { hexOfRgb } from '@/common/colour'
import type { GraphicCompBody } from '@/common/graphics'
import { EmptyState, listen } from '@/ui/shell/kit'
import { useGraphicEditor } from '../editing'

interface UnderPointer {
  position: readonly [number, number] | null
  /** Red, green, blue and how much covers, each up to 255. */
  colour: readonly [number, number, number, number] | null
}

/**
 * One shared object, so that a comparison by identity tells whether there is still nothing to
 * show.
 */
const NOTHING: UnderPointer = { position: null, colour: null }

/**
 * Takes x and y in window coordinates. The position is measured against the whole picture, but the
 * colour against the canvas, which may cover only part of it.
 */
function readPicture({ width, height }: GraphicCompBody, x: number, y: number): UnderPointer {
  const canvas = document.querySelector<HTMLCanvasElement>('[data-gfx-picture] canvas')
  const viewport = canvas?.closest('[data-gfx-viewport]')
  // The topmost element at that point has to lie in the viewport, so a menu or dialog above the
  // picture doesn't let the colours behind it through.
  if (!canvas || !viewport?.contains(document.elementFromPoint(x, y))) return NOTHING
  const placeIn = (element: Element) => {
    const box = element.getBoundingClientRect()
    return [(x - box.left) / box.width, (y - box.top) / box.height] as const
  }
  // Fractions of the picture's box: 0.25 across a composition 1920 wide is X 480, whatever the
  // zoom.
  const [across, down] = placeIn(canvas.closest('[data-gfx-picture]')!)
  // Written as a negation so that NaN, from a box without width or height, is turned away too.
  if (!(across >= 0 && across < 1 && down >= 0 && down < 1)) return NOTHING
  // Enlarged, only a part of the picture is drawn.
  const [u, v] = placeIn(canvas)
  // The canvas may have fewer or more pixels than it takes up on screen, so the fraction is scaled
  // by its own width and height. One pixel yields four bytes.
  const pixel = canvas
    .getContext('2d')
    ?.getImageData(Math.floor(u * canvas.width), Math.floor(v * canvas.height), 1, 1).data
  return {
    position: [Math.round(across * width), Math.round(down * height)],
    colour: pixel ? [pixel[0]!, pixel[1]!, pixel[2]!, pixel[3]!] : null,
  }
}

function useUnderPointer(comp: GraphicCompBody | null): UnderPointer {
  const [found, setFound] = useState(NOTHING)
  useEffect(() => {
    if (!comp) return
    let request: number | undefined
    // Kept outside the frame callback: when several moves arrive before the next frame, the last
    // one is read.
    let at = { x: 0, y: 0 }
    const move = ({ clientX, clientY }: PointerEvent) => {
      at = { x: clientX, y: clientY }
      // Reading back pixels is slow, so no second frame is requested while one is waiting. The
      // callback clears the request first to let the next move ask again.
      request ??= requestAnimationFrame(() => {
        request = undefined
        const next = readPicture(comp, at.x, at.y)
        // Returning the former state lets React skip the render while the pointer moves about
        // elsewhere.
        setFound((last) => (next === NOTHING && last === NOTHING ? last : next))
      })
    }
    const stop = listen(window, { pointermove: move }, { passive: true })
    return () => {
      stop()
      // Without this, a frame still waiting would read with the former composition's size or set
      // state after the panel is gone.
      if (request !== undefined) cancelAnimationFrame(request)
    }
  }, [comp])
  return found
}

interface ColumnProps {
  title: string
  rows: readonly (readonly [string, number | undefined])[]
}

const Column = ({ title, rows }: ColumnProps) => (
  <dl className="grid grid-cols-[auto_1fr] content-start gap-x-3 gap-y-1 font-mono text-xs tabular-nums">
    <dt className="col-span-2 font-sans text-[11px] text-muted">{title}</dt>
    {rows.map(([name, value]) => (
      <div key={name} className="contents">
        <dt className="text-muted">{name}</dt>
        <dd>{value ?? '–'}</dd>
      </div>
    ))}
  </dl>
)

export function InfoPanel() {
  const { comp } = useGraphicEditor()
  const { position, colour } = useUnderPointer(comp)
  if (!comp) return <EmptyState icon="info" message="Keine Komposition" />
  // Without a colour all four are undefined, which Column shows as a dash; a channel of 0 still
  // shows as 0.
  const [red, green, blue, alpha] = colour ?? []
  return (
    <div className="flex flex-col gap-3 overflow-y-auto p-3">
      <div className="grid grid-cols-2 gap-4">
        <Column
          title="Position"
          rows={[
            ['X', position?.[0]],
            ['Y', position?.[1]],
          ]}
        />
        <Column
          title="Farbe"
          rows={[
            ['R', red],
            ['G', green],
            ['B', blue],
            ['A', alpha],
          ]}
        />
      </div>
      <p className="flex items-center gap-2 text-xs">
        <span
          className="size-5 shrink-0 rounded border border-text/25"
          style={
            colour
              ? { background: `rgba(${red}, ${green}, ${blue}, ${(alpha! / 255).toFixed(3)})` }
              : undefined
          }
        />
        {colour ? (
          <span className="font-mono select-text">{hexOfRgb(colour.slice(0, 3)).toUpperCase()}</span>
        ) : (
          <span className="text-muted">Zeiger über die Komposition bewegen</span>
        )}
      </p>
      <p className="text-muted text-xs">
        {comp.width}×{comp.height} px
      </p>
    </div>
  )
}
