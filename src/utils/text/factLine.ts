/** One line of the facts that are known. */
export function factLine(...facts: (string | 0 | false | null | undefined)[]): string {
  return facts.filter(Boolean).join(' · ')
}
