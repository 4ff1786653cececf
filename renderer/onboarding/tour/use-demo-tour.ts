import { useCallback, useEffect, useRef, useState } from 'react';
import { useSetup } from '../../chat';
import {
  clearTourCompleted,
  DEMO_TOUR_REPLAY_EVENT,
  hasCompletedTour,
  markTourCompleted,
} from './tour-completion';

/** The view has come to rest by then. */
const START_MS = 600;

/** Whether the tour runs. It begins by itself once in a user's life, and whenever it is asked for. */
export function useDemoTour() {
  // Counts up, so that a tour that is asked for again begins anew.
  const [run, setRun] = useState(0);
  const [isActive, setIsActive] = useState(false);
  const start = useCallback(() => {
    setRun((before) => before + 1);
    setIsActive(true);
  }, []);
  const stop = useCallback(() => {
    setIsActive(false);
    markTourCompleted();
  }, []);
  useFirstStart(start);
  useEffect(() => {
    const replay = () => {
      clearTourCompleted();
      start();
    };
    window.addEventListener(DEMO_TOUR_REPLAY_EVENT, replay);
    return () => window.removeEventListener(DEMO_TOUR_REPLAY_EVENT, replay);
  }, [start]);
  return { isActive, run, stop };
}

/** Not before the profile was read: the user may have seen it on another machine. */
function useFirstStart(start: () => void): void {
  const isProfileRead = useSetup().isNewUser !== undefined;
  const isDecided = useRef(false);
  useEffect(() => {
    if (!isProfileRead || isDecided.current) return;
    isDecided.current = hasCompletedTour();
    if (isDecided.current) return;
    const timer = setTimeout(() => {
      isDecided.current = true;
      start();
    }, START_MS);
    return () => clearTimeout(timer);
  }, [isProfileRead, start]);
}
