import { SearchableSection } from '@/ui/editor/kit'
import { Toggle } from '@/ui/shell/kit'
import { ShapeNumberRow } from './rows'
import { useShape } from './useShape'

/** How the shape is stretched, leant and turned in space, around a point of its own. */
export function StretchSection() {
  const { props, write } = useShape()
  return (
    <SearchableSection title="Verformung" icon="transform" defaultOpen={false}>
      <ShapeNumberRow path="scaleX" label="Skalierung X" min={0} max={500} unit="%" fallback={100} />
      <ShapeNumberRow path="scaleY" label="Skalierung Y" min={0} max={500} unit="%" fallback={100} />
      <ShapeNumberRow path="skew" label="Neigung" min={-80} max={80} unit="°" fallback={0} />
      <ShapeNumberRow path="anchorX" label="Anker X" min={-1000} max={1000} unit="px" fallback={0} />
      <ShapeNumberRow path="anchorY" label="Anker Y" min={-1000} max={1000} unit="px" fallback={0} />
      <Toggle
        label={<span className="text-muted text-xs">Im Raum drehen</span>}
        ariaLabel="Im Raum drehen"
        checked={Boolean(props.enable3D)}
        onChange={(isOn) => write('enable3D', isOn)}
      />
      {Boolean(props.enable3D) && (
        <>
          <ShapeNumberRow path="rotationX" label="Kippen" min={-180} max={180} unit="°" fallback={0} />
          <ShapeNumberRow path="rotationY" label="Drehen" min={-180} max={180} unit="°" fallback={0} />
          <ShapeNumberRow path="translateZ" label="Tiefe" min={-1000} max={700} unit="px" fallback={0} />
        </>
      )}
    </SearchableSection>
  )
}
