/**
 * Pairs the values that are saved with their labels; `as const` keeps them literal types.
 */
export const EXAMPLE_SCOPE_OPTIONS = [
  { value: 'all', label: '跨书' },
  { value: 'book', label: '仅当前书' },
] as const

export const PANEL_PLACEMENT_OPTIONS = [
  { value: 'avoid', label: '自动避让' },
  { value: 'center', label: '居中' },
] as const
