/** Orders overlapping work of one kind: whatever was begun last is valid, everything older is stale. */
export class LatestRequest {
  #newest = 0

  /** Starts a request and returns a test that turns false as soon as a newer one has begun. */
  begin(): () => boolean {
    this.#newest++
    return this.current()
  }

  /** The same test for the request begun last. */
  current(): () => boolean {
    const mine = this.#newest
    return () => mine === this.#newest
  }

  /** Makes running requests stale without beginning another. */
  cancel(): void {
    this.#newest++
  }
}
