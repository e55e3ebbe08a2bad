interface AutomationSpec {
  label: string
  min: number
  max: number
  default: number
  color: string
  unit: string
  displayMultiplier: number
}

const AUTOMATION_PARAMS: Record<string, AutomationSpec> = {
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

export const automationSpec = (param: string): AutomationSpec =>
  AUTOMATION_PARAMS[param] ?? {
    label: param,
    min: 0,
    max: 1,
    default: 0.5,
    color: '#ffaa00',
    unit: '',
    displayMultiplier: 1,
  }
