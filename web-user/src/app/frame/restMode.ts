/**
 * While the page rests, its endless animations stand still: nobody is looking, and they would keep
 * the computer busy all day. Animations that end by themselves go on.
 */
export interface RestMode {
  readonly resting: boolean;
  set: (resting: boolean) => void;
  /** Wakes the page for good. */
  dispose: () => void;
}

/** Style sheets may select on it. */
const REST_ATTRIBUTE = 'data-qd-rest';

export function createRestMode(page: Document): RestMode {
  const paused = new Set<Animation>();
  let resting = false;

  function pauseEndless(): void {
    for (const animation of page.getAnimations()) {
      const isEndless = animation.effect?.getComputedTiming().iterations === Infinity;
      if (!isEndless || animation.playState !== 'running') continue;
      animation.pause();
      paused.add(animation);
    }
  }

  function resume(): void {
    for (const animation of paused) {
      const { effect } = animation;
      const target = effect instanceof KeyframeEffect ? effect.target : null;
      // Playing one whose element is gone would bring it back to life.
      if (animation.playState === 'paused' && target?.isConnected) animation.play();
    }
    paused.clear();
  }

  function set(next: boolean): void {
    if (next === resting) return;
    resting = next;
    page.documentElement.toggleAttribute(REST_ATTRIBUTE, resting);
    if (resting) {
      pauseEndless();
      page.addEventListener('animationstart', pauseEndless, { capture: true });
    } else {
      page.removeEventListener('animationstart', pauseEndless, { capture: true });
      resume();
    }
  }

  return {
    get resting() {
      return resting;
    },
    set,
    dispose: () => set(false),
  };
}
