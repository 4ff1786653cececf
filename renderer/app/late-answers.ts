import { type MutateOptions, type UseMutationOptions, useMutation } from '@tanstack/react-query';
import { useEffect, useRef } from 'react';
import { briefErrorText } from './friendly-errors';
import { useIsInSight } from './in-sight';
import { keyOf, type Notice, useUI } from './ui-state';

/** Whether the component is still on the page, for what happens later. */
export function useIsHere() {
  const isHere = useRef(true);
  useEffect(() => {
    isHere.current = true;
    return () => {
      isHere.current = false;
    };
  }, []);
  return isHere;
}

/** Tells of something only if the component is gone, which would have shown it. Answers whether it did. */
export function useTellWhenGone() {
  const { tell } = useUI();
  const isHere = useIsHere();
  return (notice: Notice) => {
    if (!isHere.current) tell(notice);
    return !isHere.current;
  };
}

interface Telling<Value, Answer, Before> extends UseMutationOptions<Answer, Error, Value, Before> {
  /** What a refusal means, and for whom or what: "Ada is still in the campaign Spring." */
  notDone: (value: Value) => string;
  /** To be told for a moment, too. */
  done?: (value: Value) => string;
}

/** Which request was the latest to do something, by the notice of its refusal. */
const lastDone = new Map<string, number>();
let requests = 0;

/**
 * A change that the user asks for. Why it was refused is for its view to show; where that is closed or
 * behind another one, a notice tells. Its "Try again" sends the same value, so nothing typed is lost: all
 * that the user has put in belongs into the value.
 */
export function useTellingMutation<Value = void, Answer = unknown, Before = unknown>({
  notDone,
  done,
  ...options
}: Telling<Value, Answer, Before>) {
  const { tell, closeNotice, settle } = useUI();
  const isInSight = useIsInSight();
  const isSeen = useRef(false);
  /** What was asked for last, which is all that the view shows the end of. */
  const latest = useRef<Value>(undefined);
  const refusal = useRef<Notice>(undefined);
  useEffect(() => {
    isSeen.current = isInSight;
    if (isInSight && refusal.current) closeNotice(refusal.current);
    return () => {
      isSeen.current = false;
    };
  }, [isInSight, closeNotice]);

  const mutation = useMutation(options);
  const mutate = (value: Value, callbacks?: MutateOptions<Answer, Error, Value, Before>): void => {
    latest.current = value;
    refusal.current = undefined;
    const request = ++requests;
    const text = notDone(value);
    const key = keyOf({ text, request: value });
    mutation.mutateAsync(value, callbacks).then(
      () => {
        lastDone.set(key, request);
        settle(text);
        if (done && !isSeen.current) tell({ text: done(value), isPassing: true });
      },
      (error) => {
        if ((lastDone.get(key) ?? 0) > request) return;
        const action = { label: 'Try again', run: () => mutate(value, callbacks) };
        const reason = briefErrorText(error);
        const notice = { text, reason, action, request: value };
        if (value !== latest.current) return tell(notice);
        // Who has asked for the same from another view may have been told already.
        if (isSeen.current) return closeNotice(notice);
        refusal.current = notice;
        tell(notice);
      },
    );
  };
  return { ...mutation, mutate };
}
