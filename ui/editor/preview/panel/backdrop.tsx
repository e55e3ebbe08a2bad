import { type ComponentProps, useRef } from 'react'
import type { BackgroundLayer, CanvasSettings } from '@/common/project'
import { useLatePicture } from '../layers/useLatePicture'

/** Its blur counts in pixels of the film, and `scale` tells how large that is seen. */
type GroundProps = ComponentProps<'img'> & { blur: number; scale?: number }

/** The picture behind the clips; the more it is blurred, the further its soft edges lie beside the frame. */
export const GroundPicture = ({ blur, scale = 1, ...image }: GroundProps) => (
  <img
    {...image}
    alt=""
    draggable={false}
    className="absolute inset-0 size-full object-cover"
    style={blur > 0 ? { filter: `blur(${blur * scale}px)`, scale: 1 + Math.min(0.1, blur / 50) } : undefined}
  />
)

function BackgroundImage({ address, blur }: { address: string; blur: number }) {
  const image = useRef<HTMLImageElement>(null)
  useLatePicture('background', async () => {
    await image.current?.decode().catch(() => {
      throw new Error('Das Hintergrundbild konnte nicht geladen werden')
    })
  })
  return (
    <div data-paper="" className="absolute inset-0">
      <GroundPicture ref={image} src={address} blur={blur} />
    </div>
  )
}

/**
 * What lies behind the clips: checkerboard, picture and colour layers. `unit` is one pixel of the screen. What is marked
 * as paper shines no brighter in films with more light than usual.
 */
export const Backdrop = ({
  canvas,
  layers,
  showsGrid,
  unit,
}: {
  canvas: Partial<CanvasSettings>
  layers: readonly BackgroundLayer[]
  showsGrid: boolean
  unit: number
}) => (
  <>
    {showsGrid && (
      <div
        className="absolute inset-0 z-0"
        style={{
          background: 'repeating-conic-gradient(var(--color-surface-3) 0 25%, var(--color-surface-2) 0 50%)',
          backgroundSize: `${16 * unit}px ${16 * unit}px`,
        }}
      />
    )}
    {canvas.backgroundImage && (
      <BackgroundImage address={canvas.backgroundImage} blur={canvas.backgroundBlur ?? 0} />
    )}
    {layers
      .filter(({ visible }) => visible !== false)
      .map(({ id, color, opacity = 100, blendMode = 'normal' }) => (
        <div
          key={id}
          data-paper=""
          className="absolute inset-0 z-0"
          style={{
            background: color || '#000000',
            opacity: opacity / 100,
            ...(blendMode !== 'normal' && { mixBlendMode: blendMode as 'screen' }),
          }}
        />
      ))}
  </>
)
