/** Callbacks for one event. They run in order, and one that fails keeps none of the others. */
export class Subscribers<Args extends unknown[]> {
  private readonly callbacks: ((...args: Args) => void)[] = [];

  constructor(private readonly name: string) {}

  /** Returns the function that ends this subscription. */
  add(callback: (...args: Args) => void): () => void {
    this.callbacks.push(callback);
    return () => {
      const index = this.callbacks.indexOf(callback);
      if (index >= 0) this.callbacks.splice(index, 1);
    };
  }

  tell(...args: Args): void {
    for (const callback of [...this.callbacks]) {
      try {
        callback(...args);
      } catch (error) {
        console.error(`${this.name} callback error:`, error);
      }
    }
  }
}
