const NO_WORDS = 'Request failed';

/** The backend has refused a request. What it says of that may be nothing; its status is always there. */
export class BackendRefusal extends Error {
  constructor(
    readonly status: number,
    words = '',
  ) {
    super(words || NO_WORDS);
  }

  isWithoutWords(): boolean {
    return this.message === NO_WORDS;
  }
}
