/** How a chapter is selected in; the last class is every system that is none of the others. */
export type SelectionPlatform = 'windows' | 'harmony' | 'apple' | 'android'

export function selectionPlatform({ platform, userAgent } = navigator): SelectionPlatform {
  if (platform.includes('Win')) return 'windows'
  if (userAgent.includes('Phone; OpenHarmony')) return 'harmony'
  return /Mac|iPhone|iPad/.test(platform) ? 'apple' : 'android'
}
