import { clipPropertiesOf } from '@/common/project'
import { CheckRow, SearchableSection } from '@/ui/editor/kit'
import { ShapePropertyRow } from './rows'
import { useShape } from './useShape'

/** How the shape is stretched, leant and turned in space, around a point of its own. */
export function StretchSection() {
  const { props, write } = useShape()
  return (
    <SearchableSection title="Verformung" icon="transform" defaultOpen={false}>
      {clipPropertiesOf('stretch').map((name) => (
        <ShapePropertyRow key={name} name={name} />
      ))}
      <CheckRow
        label="Im Raum drehen"
        checked={Boolean(props.enable3D)}
        onChange={(isOn) => write('enable3D', isOn)}
      />
      {Boolean(props.enable3D) && (
        <>
          <ShapePropertyRow name="rotationX" />
          <ShapePropertyRow name="rotationY" />
          {/* The viewer of a shape stands nearer. */}
          <ShapePropertyRow name="translateZ" range={[-1000, 700]} />
        </>
      )}
    </SearchableSection>
  )
}
