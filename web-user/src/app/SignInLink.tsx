import { usePlatform } from '../platform/PlatformProvider.tsx';
import { withBrand } from '../text/brand.ts';
import { useT } from '../text/useT.ts';
import { Button } from '../ui/index.ts';

const texts = withBrand({
  signIn: { zh: '登录 {product}', en: 'Sign in to {product}' },
});

/** The way to the service's own sign-in page, which leads back here. */
export function SignInLink() {
  const t = useT();
  const { auth } = usePlatform();
  return (
    <div className="gate">
      <Button variant="primary" onClick={() => auth.signIn()}>
        {t(texts.signIn)}
      </Button>
    </div>
  );
}
