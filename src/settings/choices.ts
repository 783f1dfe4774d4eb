/** What a row shows for the chosen option; the first option stands in for an unknown value. */
export function labelOf<Value>(
  options: readonly { value: Value; label: string }[],
  value: Value,
): string {
  return (options.find((option) => option.value === value) ?? options[0])?.label ?? ''
}
