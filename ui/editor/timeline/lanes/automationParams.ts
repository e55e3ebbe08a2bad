const UNKNOWN = { min: 0, max: 1, default: 0.5, color: '#ffaa00', unit: '', displayMultiplier: 1 }

const AUTOMATION_PARAMS: Record<string, typeof UNKNOWN & { label: string }> = {
  volume: {
    label: 'Lautstärke',
    min: 0,
    max: 200,
    default: 100,
    color: 'var(--color-success)',
    unit: '%',
    displayMultiplier: 1,
  },
}

export const automationSpec = (param: string) => AUTOMATION_PARAMS[param] ?? { label: param, ...UNKNOWN }
