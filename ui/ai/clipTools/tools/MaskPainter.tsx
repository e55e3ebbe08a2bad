import { type PointerEvent, useRef, useState } from 'react'
import { holdPointer, Modal, Slider, type Spot } from '@/ui/shell/kit'

interface MaskPainterProps {
  /** The picture's address. */
  src: string
  onDone: (mask: File) => void
  onClose: () => void
}

/** Paints over a part of a picture; the mask is white there, and as large as the picture. */
export function MaskPainter({ src, onDone, onClose }: MaskPainterProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [size, setSize] = useState<{ width: number; height: number } | null>(null)
  const [brush, setBrush] = useState(8)
  const [isPainted, setPainted] = useState(false)

  const placeOf = (event: Spot) => {
    const box = canvas.current!.getBoundingClientRect()
    return {
      x: ((event.clientX - box.left) / box.width) * size!.width,
      y: ((event.clientY - box.top) / box.height) * size!.height,
    }
  }
  const press = (event: PointerEvent) => {
    const context = canvas.current!.getContext('2d')!
    const before = context.getImageData(0, 0, size!.width, size!.height)
    let from = placeOf(event)
    const paint = (at: Spot) => {
      const to = placeOf(at)
      context.beginPath()
      context.moveTo(from.x, from.y)
      // A press without a way leaves a dot.
      context.lineTo(to.x + 0.01, to.y)
      context.stroke()
      from = to
    }
    context.strokeStyle = '#fff'
    context.lineCap = 'round'
    context.lineWidth = (brush / 100) * Math.max(size!.width, size!.height)
    paint(event)
    holdPointer(event, paint, (isGivenUp) => {
      if (isGivenUp) context.putImageData(before, 0, 0)
      else setPainted(true)
    })
  }
  const finish = async () => {
    const { width, height } = size!
    const mask = new OffscreenCanvas(width, height)
    const context = mask.getContext('2d')!
    context.fillRect(0, 0, width, height)
    context.drawImage(canvas.current!, 0, 0)
    onDone(new File([await mask.convertToBlob()], 'mask.png', { type: 'image/png' }))
    onClose()
  }
  return (
    <Modal
      title="Übermale, was sich ändern soll"
      icon="brush"
      width={720}
      backdropCloses={!isPainted}
      onClose={onClose}
      confirmLabel="Übernehmen"
      confirmDisabled={!isPainted}
      onConfirm={() => void finish()}
    >
      <div className="relative mx-auto w-fit">
        <img
          src={src}
          alt=""
          draggable={false}
          className="block max-h-[55vh] max-w-full select-none"
          onLoad={({ currentTarget: picture }) =>
            setSize({ width: picture.naturalWidth, height: picture.naturalHeight })
          }
        />
        {size && (
          <canvas
            ref={canvas}
            {...size}
            aria-label="Pinsel"
            className="absolute inset-0 size-full cursor-crosshair touch-none opacity-60"
            onPointerDown={press}
          />
        )}
      </div>
      <Slider label="Pinsel" value={brush} min={1} max={30} onChange={setBrush} />
    </Modal>
  )
}
