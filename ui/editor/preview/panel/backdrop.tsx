import type { BackgroundLayer, CanvasSettings } from '@/common/project'
import { AnimatedPicture } from '../layers/AnimatedPicture'

/**
 * How the picture behind the clips is blurred, in pixels of the film; `scale` tells how large that is seen. The more,
 * the further its soft edges lie beside the frame.
 */
export const blurredGround = (blur = 0, scale = 1) =>
  blur > 0 ? { filter: `blur(${blur * scale}px)`, scale: 1 + Math.min(0.1, blur / 50) } : undefined

/**
 * What lies behind the clips: checkerboard, picture and colour layers. `unit` is one pixel of the screen. What is marked
 * as paper shines no brighter in films with more light than usual.
 */
export const Backdrop = ({
  canvas,
  layers,
  showsGrid,
  unit,
  time,
}: {
  canvas: Partial<CanvasSettings>
  layers: readonly BackgroundLayer[]
  showsGrid: boolean
  unit: number
  time: number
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
      <div data-paper="" className="absolute inset-0">
        <div className="size-full" style={blurredGround(canvas.backgroundBlur)}>
          <AnimatedPicture
            key={canvas.backgroundImage}
            clipId="background"
            address={canvas.backgroundImage}
            alt="Das Hintergrundbild"
            time={time}
            className="size-full object-cover"
          />
        </div>
      </div>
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
