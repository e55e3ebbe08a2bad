import { clipPropertiesOf } from '@/common/project'
import { ClipPropertyRow, useClip } from '@/ui/editor/inspector'
import { ColorRow, SearchableSection } from '@/ui/editor/kit'
import { Toggle } from '@/ui/shell/kit'

const Switch = ({ property, label, isOn }: { property: string; label: string; isOn: boolean }) => {
  const { changeProps } = useClip()
  return (
    <Toggle
      label={<span className="text-muted text-xs">{label}</span>}
      ariaLabel={label}
      checked={isOn}
      onChange={(next) => changeProps({ [property]: next })}
    />
  )
}

export function SpaceSection() {
  const { clip, changeProps } = useClip()
  const { props = {}, type } = clip
  const isModel = type === '3dModel'
  const isOn = isModel || Boolean(clip.enable3D || props.enable3D)
  const flag = (key: string) => Boolean(props[key] ?? isModel)
  return (
    <SearchableSection title="3D" icon="deployed_code" defaultOpen={isOn}>
      {!isModel && <Switch property="enable3D" label="Im Raum drehen" isOn={isOn} />}
      {isOn && (
        <>
          {clipPropertiesOf('space').map((name) => (
            <ClipPropertyRow
              key={name}
              property={name}
              defaultValue={name === 'translateZ' ? Number(props.posZ ?? 0) : undefined}
            />
          ))}
          <Switch property="acceptsLights" label="Nimmt Licht an" isOn={flag('acceptsLights')} />
          <Switch property="castsShadows" label="Wirft Schatten" isOn={flag('castsShadows')} />
          <Switch property="receivesShadows" label="Fängt Schatten" isOn={flag('receivesShadows')} />
          {isModel && (
            <ColorRow
              label="Farbe"
              color={String(props.materialColor ?? '#cccccc')}
              onChange={(materialColor) => changeProps({ materialColor })}
            />
          )}
          {clipPropertiesOf('light')
            .filter((name) => name !== 'materialSpecular' || flag('acceptsLights'))
            .map((name) => (
              <ClipPropertyRow
                key={name}
                property={name}
                defaultValue={name === 'materialSpecular' && isModel ? 30 : undefined}
              />
            ))}
        </>
      )}
    </SearchableSection>
  )
}
